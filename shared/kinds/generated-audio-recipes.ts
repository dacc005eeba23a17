import { STABILITY_MODEL_ID } from "../cloud-generation";
import { LYRIA_CLIP_MODEL_ID, LYRIA_SONG_MODEL_ID, type LyriaGenerationSettings } from "../lyria";
import type { MusicalKey } from "../musical-keys";
import type {
  ToneEndingStyle,
  ToneGenerationType,
  ToneModelId,
  ToneOpeningStyle,
} from "./tone-types";

// What a composer asks for (`…WorkflowInput`, the body of `POST /api/<collection>`) and what the
// host makes of it (`…Recipe`, stored with the variation).

export const GENERATION_MODES = ["simple", "advanced"] as const;
export type GenerationMode = (typeof GENERATION_MODES)[number];

export const PLAYBACK_INTENTS = ["one-shot", "loop"] as const;
export type PlaybackIntent = (typeof PLAYBACK_INTENTS)[number];

export const MIN_TEMPO_BPM = 40;
export const MAX_TEMPO_BPM = 240;
export const MAX_SEED = 2_147_483_647;
export const MIN_DURATION_SECONDS = 1;

/** In code points, like the two limits below. */
export const MAX_PROMPT_LENGTH = 4000;
export const MAX_RECIPE_TEXT_LENGTH = 160;
export const MAX_RECIPE_LIST_LENGTH = 2000;
export const MAX_RECIPE_LIST_ITEMS = 24;

/** The longest audio that each model makes. */
export const MODEL_MAX_SECONDS = {
  "stable-audio-3-small-music": 120,
  "stable-audio-3-small-sfx": 120,
  "stable-audio-3-medium": 380,
  [STABILITY_MODEL_ID]: 380,
  [LYRIA_CLIP_MODEL_ID]: 380,
  [LYRIA_SONG_MODEL_ID]: 380,
} as const;

/** What only the advanced mode may ask of any kind. `effects` is a list in one text. */
export interface AdvancedInput {
  mood?: string | null;
  production?: string | null;
  recordingMedium?: string | null;
  effects?: string | null;
  seed?: number | null;
}

/** What only the advanced mode may ask of music. `instruments` is a list in one text. */
export interface AdvancedMusicInput extends AdvancedInput {
  format?: string | null;
  genre?: string | null;
  subgenre?: string | null;
  style?: string | null;
  instruments?: string | null;
}

/** The part of a recipe that samples and tones have in common. */
export interface MusicalDirection {
  format: string;
  genre: string | null;
  subgenre: string | null;
  style: string | null;
  mood: string | null;
  tempoBpm: number;
  musicalKey: MusicalKey;
  instruments: string[];
  production: string | null;
  recordingMedium: string | null;
  effects: string[];
}

// Samples

export const SAMPLE_MODEL_IDS = [
  "stable-audio-3-small-music",
  "stable-audio-3-medium",
  STABILITY_MODEL_ID,
  LYRIA_CLIP_MODEL_ID,
  LYRIA_SONG_MODEL_ID,
] as const;
export type SampleModelId = (typeof SAMPLE_MODEL_IDS)[number];

export const SAMPLE_GENERATION_TYPES = ["music", "instrument"] as const;
export type SampleGenerationType = (typeof SAMPLE_GENERATION_TYPES)[number];

export function defaultSampleFormat(type: SampleGenerationType) {
  return type === "music" ? "Band" : "Solo";
}

export const A_CAPPELLA_FORMAT = "A cappella";

export interface SampleWorkflowInput extends AdvancedMusicInput, Partial<LyriaGenerationSettings> {
  mode: GenerationMode;
  modelId: SampleModelId;
  prompt: string;
  type: SampleGenerationType;
  /** Left out for the Lyria models, which take the Lyria settings instead. */
  durationSeconds?: number;
  tempoBpm: number;
  musicalKey: MusicalKey;
  playbackIntent: PlaybackIntent;
}

export interface SampleRecipe extends MusicalDirection {
  mode: GenerationMode;
  type: SampleGenerationType;
  modelId: SampleModelId;
  durationSeconds: number;
  seed: number;
  playbackIntent: PlaybackIntent;
}

/** A Lyria variation has no seed, and only the clip model has a duration. */
export interface StoredSampleRecipe
  extends Omit<SampleRecipe, "durationSeconds" | "seed">,
    LyriaGenerationSettings {
  durationSeconds: number | null;
  seed: number | null;
}

// Sound FX

export const SOUND_FX_MODEL_IDS = [
  "stable-audio-3-small-sfx",
  "stable-audio-3-medium",
  STABILITY_MODEL_ID,
] as const;
export type SoundFxModelId = (typeof SOUND_FX_MODEL_IDS)[number];

export const SOUND_FX_STYLES = ["auto", "natural", "cinematic", "designed"] as const;
export type SoundFxStyle = (typeof SOUND_FX_STYLES)[number];

/** "auto" leaves the style to the model and has no label. */
export function soundFxStyleLabel(style: SoundFxStyle) {
  return { auto: null, natural: "Natural", cinematic: "Cinematic", designed: "Designed" }[style];
}

export interface SoundFxWorkflowInput extends AdvancedInput {
  mode: GenerationMode;
  modelId: SoundFxModelId;
  prompt: string;
  durationSeconds: number;
  playbackIntent: PlaybackIntent;
  style: SoundFxStyle;
}

export interface SoundFxRecipe {
  mode: GenerationMode;
  modelId: SoundFxModelId;
  durationSeconds: number;
  style: SoundFxStyle;
  mood: string | null;
  production: string | null;
  recordingMedium: string | null;
  effects: string[];
  seed: number;
  playbackIntent: PlaybackIntent;
}

// Tones

export interface ToneWorkflowInput extends AdvancedMusicInput {
  mode: GenerationMode;
  modelId: ToneModelId;
  prompt: string;
  type: ToneGenerationType;
  durationSeconds: number;
  tempoBpm: number;
  musicalKey: MusicalKey;
  openingStyle: ToneOpeningStyle;
  endingStyle: ToneEndingStyle;
}

export interface ToneRecipe extends MusicalDirection {
  mode: GenerationMode;
  type: ToneGenerationType;
  modelId: ToneModelId;
  durationSeconds: number;
  seed: number;
  openingStyle: ToneOpeningStyle;
  endingStyle: ToneEndingStyle;
  playbackIntent: PlaybackIntent;
}
