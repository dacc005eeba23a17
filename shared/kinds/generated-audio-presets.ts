import type { LyriaGenerationSettings } from "../lyria";
import type { MusicalKey } from "../musical-keys";
import type {
  GenerationMode,
  PlaybackIntent,
  SampleGenerationType,
  SampleModelId,
  SoundFxModelId,
  SoundFxStyle,
} from "./generated-audio-recipes";
import type {
  ToneEndingStyle,
  ToneGenerationType,
  ToneModelId,
  ToneOpeningStyle,
} from "./tone-types";

// A draft is a composer's form as the user left it. Unlike a request it keeps text as it was
// typed, the seed included, and carries the advanced fields in both modes.

/** In code points. */
export const MAX_PRESET_NAME_LENGTH = 80;
export const MAX_SEED_TEXT_LENGTH = 32;

export interface GeneratedAudioPreset<Draft> {
  id: string;
  name: string;
  draft: Draft;
  createdAt: string;
  updatedAt: string;
}

export const MUSIC_ADVANCED_FIELDS = [
  "format",
  "genre",
  "subgenre",
  "style",
  "mood",
  "instruments",
  "production",
  "recordingMedium",
  "effects",
  "seed",
] as const;
export type MusicAdvancedDraft = Record<(typeof MUSIC_ADVANCED_FIELDS)[number], string>;

export const SOUND_FX_ADVANCED_FIELDS = [
  "mood",
  "production",
  "recordingMedium",
  "effects",
  "seed",
] as const;
export type SoundFxAdvancedDraft = Record<(typeof SOUND_FX_ADVANCED_FIELDS)[number], string>;

interface PromptedDraft {
  prompt: string;
  mode: GenerationMode;
  durationSeconds: number;
}

export interface MusicDraft extends PromptedDraft {
  tempoBpm: number;
  musicalKey: MusicalKey;
  advanced: MusicAdvancedDraft;
}

/** The Lyria settings are kept only with a Lyria model. */
export interface SamplePresetDraft extends MusicDraft, Partial<LyriaGenerationSettings> {
  modelId: SampleModelId;
  type: SampleGenerationType;
  playbackIntent: PlaybackIntent;
}

export interface TonePresetDraft extends MusicDraft {
  modelId: ToneModelId;
  type: ToneGenerationType;
  openingStyle: ToneOpeningStyle;
  endingStyle: ToneEndingStyle;
}

export interface SoundFxPresetDraft extends PromptedDraft {
  modelId: SoundFxModelId;
  playbackIntent: PlaybackIntent;
  style: SoundFxStyle;
  advanced: SoundFxAdvancedDraft;
}
