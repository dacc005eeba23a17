import type { MusicalKey } from "../musical-keys";
import type { PlaybackIntent, SampleGenerationType, SoundFxStyle } from "./generated-audio-recipes";
import { loopSecondsForBars } from "./loop-lengths";
import type { ToneEndingStyle, ToneGenerationType, ToneOpeningStyle } from "./tone-types";

// The ideas that a composer offers to try.

interface QuickRecipe {
  id: string;
  label: string;
  prompt: string;
  durationSeconds: number;
}

export interface SampleQuickRecipe extends QuickRecipe {
  type: SampleGenerationType;
  tempoBpm: number;
  musicalKey: MusicalKey;
  playbackIntent: PlaybackIntent;
}

export interface SoundFxExample extends QuickRecipe {
  playbackIntent: PlaybackIntent;
  style: SoundFxStyle;
}

export interface ToneQuickRecipe extends QuickRecipe {
  type: ToneGenerationType;
  tempoBpm: number;
  musicalKey: MusicalKey;
  openingStyle: ToneOpeningStyle;
  endingStyle: ToneEndingStyle;
}

export function toneQuickRecipesForType(type: ToneGenerationType) {
  return TONE_QUICK_RECIPES.filter((recipe) => recipe.type === type);
}

export const SAMPLE_QUICK_RECIPES: readonly SampleQuickRecipe[] = [
  {
    id: "dusty-funk-rhythm-loop",
    label: "Dusty funk rhythm loop",
    prompt:
      "Dusty funk rhythm loop with swung drums, warm electric bass, muted rhythm guitar, and worn cassette texture.",
    type: "music",
    durationSeconds: loopSecondsForBars(4, 92),
    tempoBpm: 92,
    musicalKey: "D minor",
    playbackIntent: "loop",
  },
  {
    id: "warm-analog-bass-phrase",
    label: "Warm analog bass phrase",
    prompt:
      "Warm analog bass phrase with rounded attack, gentle filter movement, and a syncopated four-bar groove.",
    type: "instrument",
    durationSeconds: loopSecondsForBars(4, 105),
    tempoBpm: 105,
    musicalKey: "F minor",
    playbackIntent: "loop",
  },
  {
    id: "muted-guitar-chord-stab",
    label: "Muted guitar chord stab",
    prompt:
      "Single muted electric guitar chord stab with a tight pick attack, short room decay, and warm amplifier color.",
    type: "instrument",
    durationSeconds: 3,
    tempoBpm: 100,
    musicalKey: "E minor",
    playbackIntent: "one-shot",
  },
  {
    id: "crisp-disco-rhythm-loop",
    label: "Crisp disco rhythm loop",
    prompt:
      "Crisp disco rhythm loop with tight drums, syncopated electric bass, clipped rhythm guitar, and bright hand percussion.",
    type: "music",
    durationSeconds: loopSecondsForBars(4, 118),
    tempoBpm: 118,
    musicalKey: "A minor",
    playbackIntent: "loop",
  },
  {
    id: "lo-fi-piano-chord-loop",
    label: "Lo-fi piano chord loop",
    prompt:
      "Soft upright piano chord loop with felted attacks, gentle room tone, and a relaxed repeating progression.",
    type: "instrument",
    durationSeconds: loopSecondsForBars(4, 78),
    tempoBpm: 78,
    musicalKey: "C major",
    playbackIntent: "loop",
  },
  {
    id: "pulsing-synth-arpeggio-loop",
    label: "Pulsing synth arpeggio loop",
    prompt:
      "Pulsing analog synth arpeggio with rounded transients, subtle filter motion, and a seamless four-bar pattern.",
    type: "instrument",
    durationSeconds: loopSecondsForBars(4, 128),
    tempoBpm: 128,
    musicalKey: "G minor",
    playbackIntent: "loop",
  },
  {
    id: "tight-muted-trumpet-hit",
    label: "Tight muted trumpet hit",
    prompt:
      "Single muted trumpet hit with a fast attack, compact room reflection, and clean decisive cutoff.",
    type: "instrument",
    durationSeconds: 3,
    tempoBpm: 110,
    musicalKey: "C minor",
    playbackIntent: "one-shot",
  },
  {
    id: "deep-sub-bass-drop",
    label: "Deep sub bass drop",
    prompt:
      "Deep sub bass drop with a clean initial punch, controlled low-frequency bloom, and short polished tail.",
    type: "instrument",
    durationSeconds: 4,
    tempoBpm: 90,
    musicalKey: "A minor",
    playbackIntent: "one-shot",
  },
  {
    id: "shimmering-guitar-harmonic",
    label: "Shimmering guitar harmonic",
    prompt:
      "Single shimmering electric guitar harmonic with a glassy attack, gentle chorus, and fading stereo tail.",
    type: "instrument",
    durationSeconds: 3,
    tempoBpm: 96,
    musicalKey: "B minor",
    playbackIntent: "one-shot",
  },
];

export const SOUND_FX_EXAMPLES: readonly SoundFxExample[] = [
  {
    id: "heavy-steel-door-slam",
    label: "Heavy steel door slam",
    prompt:
      "A heavy steel door slams shut in a concrete stairwell, with a sharp latch impact and short metallic decay.",
    durationSeconds: 4,
    playbackIntent: "one-shot",
    style: "cinematic",
  },
  {
    id: "wet-gravel-footsteps-loop",
    label: "Wet gravel footsteps loop",
    prompt:
      "Steady close-miked footsteps on wet gravel at an even pace, shaped as a seamless repeating loop.",
    durationSeconds: 8,
    playbackIntent: "loop",
    style: "natural",
  },
  {
    id: "electric-energy-burst",
    label: "Electric energy burst",
    prompt:
      "A burst of electric energy crackles through a dark laboratory, with a fast charge-up and a fizzing tail.",
    durationSeconds: 5,
    playbackIntent: "one-shot",
    style: "designed",
  },
  {
    id: "rain-on-metal-awning-loop",
    label: "Rain on metal awning loop",
    prompt:
      "Steady rain drums on a metal awning above a quiet street, even from start to end as a seamless repeating loop.",
    durationSeconds: 10,
    playbackIntent: "loop",
    style: "natural",
  },
  {
    id: "ceramic-mug-set-down",
    label: "Ceramic mug set down",
    prompt:
      "A ceramic mug is set down on a wooden table in a quiet kitchen, with a soft knock and a brief ringing settle.",
    durationSeconds: 3,
    playbackIntent: "one-shot",
    style: "natural",
  },
  {
    id: "retro-arcade-power-up",
    label: "Retro arcade power-up",
    prompt:
      "A retro arcade machine plays a power-up in a small game hall, rising in quick blips to a bright final chime.",
    durationSeconds: 4,
    playbackIntent: "one-shot",
    style: "designed",
  },
  {
    id: "forest-creek-ambience-loop",
    label: "Forest creek ambience loop",
    prompt:
      "A shallow creek runs over stones in a calm forest with distant birds, flowing as a seamless repeating loop.",
    durationSeconds: 12,
    playbackIntent: "loop",
    style: "natural",
  },
  {
    id: "canvas-bag-zipper",
    label: "Canvas bag zipper",
    prompt:
      "The zipper of a canvas bag is pulled open in a dry room, starting with a light tug and ending in a clean stop.",
    durationSeconds: 3,
    playbackIntent: "one-shot",
    style: "natural",
  },
  {
    id: "distant-thunder-roll",
    label: "Distant thunder roll",
    prompt:
      "Distant thunder rolls across an open valley, swelling from a low murmur and fading into a long deep rumble.",
    durationSeconds: 8,
    playbackIntent: "one-shot",
    style: "cinematic",
  },
];

const TONE_QUICK_RECIPES: readonly ToneQuickRecipe[] = [
  {
    id: "bright-marimba-call",
    label: "Bright marimba call",
    prompt:
      "A memorable bright marimba motif with warm synth support, crisp articulation, and a polished compact arrangement.",
    type: "ringtone",
    durationSeconds: 20,
    tempoBpm: 112,
    musicalKey: "C major",
    openingStyle: "immediate",
    endingStyle: "clean",
  },
  {
    id: "retro-synth-signal",
    label: "Retro synth signal",
    prompt:
      "A catchy retro analog synth motif with rounded bass pulses, sparkling arpeggios, and a confident melodic hook.",
    type: "ringtone",
    durationSeconds: 20,
    tempoBpm: 124,
    musicalKey: "A minor",
    openingStyle: "immediate",
    endingStyle: "loopable",
  },
  {
    id: "gentle-piano-chime",
    label: "Gentle piano chime",
    prompt:
      "A gentle felt-piano melody with soft bell accents, a clear opening phrase, and an elegant resolved cadence.",
    type: "ringtone",
    durationSeconds: 18,
    tempoBpm: 88,
    musicalKey: "F major",
    openingStyle: "short-intro",
    endingStyle: "clean",
  },
  {
    id: "funk-pocket-ring",
    label: "Funk pocket ring",
    prompt:
      "A tight upbeat funk motif with muted guitar, warm electric bass, hand percussion, and an instantly recognizable hook.",
    type: "ringtone",
    durationSeconds: 20,
    tempoBpm: 108,
    musicalKey: "D minor",
    openingStyle: "immediate",
    endingStyle: "loopable",
  },
  {
    id: "gentle-wake",
    label: "Gentle wake",
    prompt:
      "A warm felt-piano wake-up melody with soft mallet accents, a calm inviting pickup, and a reassuring pulse that repeats naturally.",
    type: "alarm",
    durationSeconds: 30,
    tempoBpm: 84,
    musicalKey: "C major",
    openingStyle: "short-intro",
    endingStyle: "loopable",
  },
  {
    id: "bright-acoustic-alarm",
    label: "Bright acoustic",
    prompt:
      "A bright acoustic wake-up cue with plucked strings, light hand percussion, and an upbeat ascending motif that stays clear when repeated.",
    type: "alarm",
    durationSeconds: 30,
    tempoBpm: 104,
    musicalKey: "G major",
    openingStyle: "short-intro",
    endingStyle: "loopable",
  },
  {
    id: "classic-alarm-pulse",
    label: "Classic pulse",
    prompt:
      "A focused musical alarm with a steady repeating synth pulse, a clear tonal motif, and persistent energy without harsh sound effects.",
    type: "alarm",
    durationSeconds: 30,
    tempoBpm: 120,
    musicalKey: "A minor",
    openingStyle: "immediate",
    endingStyle: "loopable",
  },
  {
    id: "urgent-synth-alarm",
    label: "Urgent synth",
    prompt:
      "An urgent melodic synth alarm with bright layered pulses, a commanding repeating hook, and controlled intensity that remains musical.",
    type: "alarm",
    durationSeconds: 30,
    tempoBpm: 132,
    musicalKey: "E minor",
    openingStyle: "immediate",
    endingStyle: "loopable",
  },
];
