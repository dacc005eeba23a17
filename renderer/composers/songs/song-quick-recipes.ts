import type { SongLabels } from "./song-draft";

type SongQuickRecipe = Record<"id" | "label" | "prompt", string> & Omit<SongLabels, "subgenre">;

/** The ideas to try. Some subgenre of each genre must allow the style beside it. */
export const SONG_QUICK_RECIPES: SongQuickRecipe[] = [
  {
    id: "driving-electronic-night-run",
    label: "Driving electronic night run",
    prompt:
      "Instrumental electronic track for a late-night drive, with propulsive drums, deep bass, luminous synth layers, and a steady cinematic rise.",
    genre: "Electronic",
    style: "Building",
    mood: "Driving",
    tempo: "Fast",
    musicalKey: "F♯ minor",
    length: "Medium",
  },
  {
    id: "dusty-soul-pocket",
    label: "Dusty soul pocket",
    prompt:
      "Instrumental soul groove with laid-back drums, warm bass, electric keys, restrained guitar, and worn analog texture.",
    genre: "R&B / Soul",
    style: "Vintage",
    mood: "Nostalgic",
    tempo: "Medium",
    musicalKey: "E♭ major",
    length: "Short",
  },
  {
    id: "slow-dramatic-rock-build",
    label: "Slow dramatic rock build",
    prompt:
      "Instrumental rock piece that begins sparse and gradually builds through roomy drums, bass, layered guitars, and a wide final crescendo.",
    genre: "Rock",
    style: "Building",
    mood: "Dramatic",
    tempo: "Slow",
    musicalKey: "D minor",
    length: "Long",
  },
  {
    id: "midnight-jazz-quartet",
    label: "Midnight jazz quartet",
    prompt:
      "Instrumental jazz quartet with brushed drums, upright bass, spacious piano voicings, and a restrained tenor saxophone lead.",
    genre: "Jazz",
    style: "Stripped Back",
    mood: "Spacious",
    tempo: "Medium",
    musicalKey: "B♭ minor",
    length: "Short",
  },
  {
    id: "peaceful-acoustic-morning",
    label: "Peaceful acoustic morning",
    prompt:
      "Instrumental folk piece with fingerpicked acoustic guitar, upright bass, light hand percussion, and gentle fiddle accents.",
    genre: "Folk / Country",
    style: "Acoustic",
    mood: "Peaceful",
    tempo: "Slow",
    musicalKey: "G major",
    length: "Medium",
  },
  {
    id: "hypnotic-dub-chamber",
    label: "Hypnotic dub chamber",
    prompt:
      "Instrumental dub groove with deep bass, sparse one-drop drums, clipped guitar chords, organ bubbles, and wide tape echoes.",
    genre: "Reggae / Dub",
    style: "Minimalist",
    mood: "Hypnotic",
    tempo: "Medium",
    musicalKey: "A minor",
    length: "Medium",
  },
  {
    id: "raw-funk-workout",
    label: "Raw funk workout",
    prompt:
      "Instrumental funk workout with tight drums, syncopated bass, dry rhythm guitar, clavinet, and punchy brass accents.",
    genre: "Funk",
    style: "1970s",
    mood: "Raw",
    tempo: "Fast",
    musicalKey: "E minor",
    length: "Short",
  },
  {
    id: "ethereal-ambient-drift",
    label: "Ethereal ambient drift",
    prompt:
      "Instrumental ambient drift with slowly evolving synthesizer pads, soft piano fragments, distant guitar swells, and deep open space.",
    genre: "Ambient",
    style: "Expansive",
    mood: "Ethereal",
    tempo: "Slow",
    musicalKey: "D major",
    length: "Long",
  },
  {
    id: "cinematic-suspense-pulse",
    label: "Cinematic suspense pulse",
    prompt:
      "Instrumental cinematic suspense cue with pulsing low strings, restrained percussion, metallic accents, and a controlled dramatic rise.",
    genre: "Cinematic / Orchestral",
    style: "Film Instrumental",
    mood: "Dramatic",
    tempo: "Medium",
    musicalKey: "C minor",
    length: "Medium",
  },
];
