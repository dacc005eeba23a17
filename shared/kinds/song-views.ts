import type { LyriaGenerationSettings } from "../lyria";
import type { MusicalKey } from "../musical-keys";
import type { GenerationMode } from "./generated-audio-recipes";
import type {
  GeneratedAudioPreviewVariation,
  GeneratedAudioProjectSummary,
  GeneratedAudioVariationView,
} from "./generated-audio-views";
import type { SongModelId } from "./song-models";

// Songs as they cross the API.

export type SongTempoId = "slow" | "medium" | "fast" | "very-fast";

export interface SongRequest extends Partial<LyriaGenerationSettings> {
  mode: GenerationMode;
  modelId: SongModelId;
  prompt: string;
  /** The catalogue choices or free texts of the request's mode. */
  [field: string]: unknown;
}

export interface SongRecipe extends LyriaGenerationSettings {
  mode: GenerationMode;
  catalogVersion: string;
  format: string | null;
  genre: string | null;
  subgenre: string | null;
  style: string | null;
  mood: string | null;
  tempoChoice: SongTempoId | null;
  tempoBpm: number | null;
  musicalKey: MusicalKey | null;
  instruments: string[];
  effects: string[];
  production: string | null;
  recordingMedium: string | null;
  durationSeconds: number | null;
  seed: number | null;
}

export interface SongVariationView extends GeneratedAudioVariationView {
  songProjectId: string;
  userPrompt: string | null;
  tempoBpm: number | null;
  musicalKey: MusicalKey | null;
  recipe: SongRecipe;
}

export interface SongPreviewVariation extends GeneratedAudioPreviewVariation {
  mood: string | null;
  subgenre: string | null;
}

export interface SongProjectSummary
  extends Omit<GeneratedAudioProjectSummary<SongPreviewVariation>, "initialUserPrompt"> {
  previewPrompt?: string | null;
  tempoBpm: number | null;
}

interface Choice<Id = string> {
  id: Id;
  label: string;
}

export interface SongOptionsView {
  catalogVersion: string;
  genres: (Choice & {
    subgenres: (Choice & { styleIds: string[] })[];
    styleIds: string[];
    tempoBpm: Record<SongTempoId, number>;
  })[];
  styles: Choice[];
  moods: Choice[];
  tempos: Choice<SongTempoId | "surprise">[];
  musicalKeys: Choice<MusicalKey>[];
  lengths: (Choice & { seconds: number })[];
}
