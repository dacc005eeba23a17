import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";

type HelpTexts = Record<string, string>;

export function fieldHelpText(projectKind: GeneratedAudioProjectKind, label: string) {
  const key = label === "Tempo (BPM)" ? "Tempo" : label;
  return (
    KIND_HELP[projectKind][key] ??
    SHARED_HELP[key] ??
    `Use ${label} to refine this generation. Keep it focused and consistent with the other parameters.`
  );
}

const SHARED_HELP: HelpTexts = {
  Model:
    "Choose a local or cloud model. Lyria Clip makes 30-second clips; Lyria 3.5 accepts a target duration or a length in your direction. The result may differ, and the full source is saved for editing. Google generation is billed to your account and cannot be cancelled after submission.",
  "Target duration":
    "Choose the length to aim for, or From prompt to let your description decide. The result may run a little shorter or longer.",
  Vocals:
    "Choose Instrumental for no singing, Music with vocals for a voice over the arrangement, or A cappella for voices alone.",
  "Lyrics mode":
    "Choose Generated lyrics to have the words written for you, or Custom lyrics to supply your own.",
  Lyrics:
    "Write the words to be sung, one phrase to a line. Headings such as [Verse 1] and [Chorus] shape the structure.",
  Preset:
    "Load a reusable generation setup, then save changes or create a separate preset for another starting point.",
  Mode: "Use Simple for guided essentials. Use Advanced when you want to control the recipe fields directly.",
  Format:
    "Say who is playing, such as Band, Solo, Duo or Orchestra. Leave it blank to follow the type.",
  Genre:
    "Name one broad family, such as Funk, Jazz or Electronic. One clear genre works better than a blend of several.",
  Subgenre: "Narrow the genre to a scene or an era, such as Deep house, Boom bap or Bossa nova.",
  Style: "Describe how it is played, such as swung, sparse, syncopated or legato.",
  Mood: "Give the feeling in a word or two, such as warm, tense, playful or melancholy.",
  Instruments:
    "List what should be heard, separated by commas or line breaks. A few specific ones, such as felt piano and upright bass, beat a long list.",
  Production:
    "Describe the finish of the recording, such as dry and close, wide and polished, or raw and lo-fi.",
  Medium: "Name what it sounds recorded on, such as cassette, vinyl, analog tape or clean digital.",
  Effects:
    "List the processing you want, separated by commas or line breaks, such as spring reverb, tape delay or saturation.",
  Seed: "Reuse a seed with the same settings for a repeatable variation, or leave it blank to choose one automatically.",
};

const KEY_AND_TEMPO_HELP: HelpTexts = {
  Key: "Choose the key to play in, so that the result sits with your other material. Major tends to sound bright, minor darker.",
  Tempo:
    "Set the speed in beats per minute, from 40 to 240. Around 80 feels relaxed, 120 steady, and above 140 driving.",
};

const KIND_HELP: Record<GeneratedAudioProjectKind, HelpTexts> = {
  sample: {
    Prompt:
      "Describe what you want to hear: the instruments, how they are played, and the character of the sound. Tempo, key and length have fields of their own.",
    Type: "Choose Music for several instruments playing together, or Instrument for one part on its own.",
    Playback:
      "Ask for a seamless loop or a one-shot with a natural start and tail. This shapes the audio the model generates; it is separate from the editor's loop playback button.",
    Duration:
      "A loop is measured in bars and keeps them when the tempo changes. A one-shot is measured in seconds; leave room for its tail.",
    ...KEY_AND_TEMPO_HELP,
  },
  "sound-fx": {
    Model:
      "Choose Small SFX or Medium. Medium is constrained to Sound FX mode here and does not expose musical controls.",
    Prompt:
      "Describe the source, what it does and where it happens: a steel door, slamming, in a concrete stairwell. Materials and distance make a sound specific.",
    Style:
      "Choose Natural for a true-to-life recording, Cinematic for size and drama, or Designed for a stylized sound. Random Style leaves it to the model.",
    Playback:
      "Choose One-shot for a single event with a natural tail, or Loop for an ambience or a texture that repeats without a seam.",
    Duration:
      "Set the length in whole seconds. A few suit a hit or a click; an ambience needs more to repeat unnoticed.",
  },
  song: {
    "Audio input":
      "Let the song follow a sound of your own: an audio file or one of your samples, at least 3 seconds long. Only its first 380 seconds are used.",
    Strength:
      "How closely the song follows your audio. 5% adds a light flavor, 50% blends it with your prompt, 95% stays close to it.",
    Title:
      "Name the Song yourself, or leave it blank so installed Qwen assistance can propose a title.",
    Direction:
      "Describe the song in your own words: who plays, how it moves, where it ends up. A few words are expanded for you, and twelve or more are used as you wrote them.",
    Duration: "Set the length in whole seconds, from 120 to 380.",
    Length: "Choose how long the song runs, from two to six minutes.",
    Format: "Say who is playing, such as Band, Solo, Duo or Orchestra.",
    ...KEY_AND_TEMPO_HELP,
  },
  tone: {
    Model:
      "Choose the model that makes the tone. Small is quicker and lighter, Medium is richer, and the cloud model uses your Stability credits.",
    Prompt:
      "Describe the instrument, the motif and its energy. One simple, distinct idea is the easiest to recognize from a phone speaker.",
    Type: "Choose Ringtone for a cue that you recognize at once, or Alarm for a persistent one that holds attention when repeated.",
    Opening:
      "Choose Immediate for recognizable material at the start, or Short intro for a brief one-to-two-second pickup.",
    Ending:
      "Choose Clean for a phrase that resolves and stops, or Loopable for one that leads back into its start.",
    Duration: "Set the length in whole seconds: 1 to 30 for a ringtone, 5 to 30 for an alarm.",
    ...KEY_AND_TEMPO_HELP,
  },
};
