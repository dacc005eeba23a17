import type { LyriaGenerationSettings } from "../lyria";
import type { MusicalKey, MusicalKeyChoice } from "../musical-keys";
import type { GenerationMode } from "./generated-audio-recipes";
import type { SongModelId } from "./song-models";

// What is asked of a song, what the host makes of it, and what a preset keeps of it.

/** In place of a choice from the catalogue: the host or the language model picks one. */
export const SURPRISE = "surprise";

export const SONG_TEMPO_IDS = ["slow", "medium", "fast", "very-fast"] as const;
export type SongTempoId = (typeof SONG_TEMPO_IDS)[number];
export const SONG_TEMPO_CHOICES = [SURPRISE, ...SONG_TEMPO_IDS] as const;
export type SongTempoChoice = (typeof SONG_TEMPO_CHOICES)[number];

export const SONG_LENGTH_IDS = ["extra-short", "short", "medium", "long", "extra-long"] as const;
export type SongLengthId = (typeof SONG_LENGTH_IDS)[number];

export const MIN_SONG_SECONDS = 120;
export const MAX_SONG_SECONDS = 380;
export const DEFAULT_SONG_SECONDS = 240;
export const DEFAULT_SIMPLE_SONG_MUSICAL_KEY = "C major";

/** The values of a recipe that have a source, and that the language model may be asked to fill. */
export const SONG_RECIPE_FIELDS = [
  "format",
  "genre",
  "subgenre",
  "style",
  "mood",
  "tempo",
  "musicalKey",
  "instruments",
  "production",
  "recordingMedium",
  "effects",
  "duration",
  "seed",
] as const;
export type SongRecipeField = (typeof SONG_RECIPE_FIELDS)[number];
export type SongFills = Record<SongRecipeField, boolean>;

/** Typed by the user, chosen from the catalogue, drawn, filled by the model, or left as it was. */
export type SongFieldSource = "manual" | "stock" | "random" | "qwen" | "default";

export function byRecipeField<Value>(valueFor: (field: SongRecipeField) => Value) {
  const entries = SONG_RECIPE_FIELDS.map((field) => [field, valueFor(field)]);
  return Object.fromEntries(entries) as Record<SongRecipeField, Value>;
}

export const EMPTY_QWEN_FILL: Readonly<SongFills> = byRecipeField(() => false);

interface CommonSongInput extends Partial<LyriaGenerationSettings> {
  modelId?: SongModelId;
  /** The direction. It may be empty. */
  prompt: string;
  /** Only for a new song. Without one, the language model names it. */
  title?: string;
  /** Both or neither. */
  audioInputId?: string;
  audioInputStrength?: number;
}

/** Each of the four ids is one of the catalogue's, or "surprise". */
export interface SongChoices {
  genreId: string;
  subgenreId: string;
  styleId: string;
  moodId: string;
  tempo: SongTempoChoice;
  musicalKey: MusicalKeyChoice;
  length: SongLengthId;
}

export interface SimpleSongInput extends CommonSongInput, SongChoices {
  mode: "simple";
}

/** `instruments` and `effects` are lists in one text each. */
export interface AdvancedSongInput extends CommonSongInput {
  mode: "advanced";
  format?: string;
  genre?: string;
  subgenre?: string;
  style?: string;
  mood?: string;
  tempoBpm?: number | null;
  musicalKey?: MusicalKey | null;
  instruments?: string;
  production?: string;
  recordingMedium?: string;
  effects?: string;
  seed?: number | null;
  durationSeconds?: number | null;
  qwenFill?: Partial<SongFills & { title: boolean }>;
}

export type SongWorkflowInput = SimpleSongInput | AdvancedSongInput;

export interface SongRecipe {
  mode: GenerationMode;
  catalogVersion: string;
  format: string | null;
  genre: string | null;
  subgenre: string | null;
  style: string | null;
  mood: string | null;
  tempoChoice: SongTempoId | null;
  tempoBpm: number | null;
  musicalKey: MusicalKey;
  instruments: string[];
  production: string | null;
  recordingMedium: string | null;
  effects: string[];
  durationSeconds: number;
  seed: number;
  sources: Record<SongRecipeField, SongFieldSource>;
  qwenFill: SongFills;
}

/** A Lyria variation has no seed, and only the clip model has a duration. */
export interface StoredSongRecipe
  extends Omit<SongRecipe, "durationSeconds" | "seed">,
    LyriaGenerationSettings {
  durationSeconds: number | null;
  seed: number | null;
}

/** The advanced fields as they were typed. The Lyria settings are kept only with a Lyria model. */
export interface SongPresetDraft extends SongChoices, Partial<LyriaGenerationSettings> {
  direction: string;
  mode: GenerationMode;
  modelId: SongModelId;
  catalogVersion: string;
  advanced: Record<SongRecipeField, string>;
  fills: SongFills;
}
