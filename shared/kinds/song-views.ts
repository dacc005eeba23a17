import type { LyriaGenerationSettings } from "../lyria";
import type { MusicalKey } from "../musical-keys";
import type { GenerationMode } from "./generated-audio-recipes";
import type {
  GeneratedAudioPreviewVariation,
  GeneratedAudioProjectSummary,
  GeneratedAudioVariationView,
} from "./generated-audio-views";
import type { SongModelId } from "./song-models";
import type {
  SongFieldSource,
  SongLengthId,
  SongTempoChoice,
  SongTempoId,
  StoredSongRecipe,
} from "./song-recipes";

// Songs as they cross the API.

export interface SongRequest extends Partial<LyriaGenerationSettings> {
  mode: GenerationMode;
  modelId: SongModelId;
  prompt: string;
  /** The catalogue choices or free texts of the request's mode. */
  [field: string]: unknown;
}

export interface SongVariationView extends GeneratedAudioVariationView, LyriaGenerationSettings {
  songProjectId: string;
  /** The direction: the user's own, until the language model has written a fuller one. */
  userPrompt: string;
  generatedText: string | null;
  tempoBpm: number | null;
  musicalKey: MusicalKey;
  recipe: StoredSongRecipe;
  audioInput: { id: string; displayName: string; strength: number; durationSeconds: number } | null;
}

export interface SongPreviewVariation extends GeneratedAudioPreviewVariation {
  mood: string | null;
  subgenre: string | null;
}

export interface SongProjectSummary
  extends Omit<GeneratedAudioProjectSummary<SongPreviewVariation>, "initialUserPrompt"> {
  titleSource: SongFieldSource;
  /** Whether the language model may still name the song. */
  qwenFillTitle: boolean;
  previewPrompt: string | null;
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
  tempos: Choice<SongTempoChoice>[];
  musicalKeys: Choice<MusicalKey>[];
  lengths: (Choice<SongLengthId> & { seconds: number })[];
}
