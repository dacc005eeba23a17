import type { GeneratedAudioTagRef } from "../generated-audio";
import type { InferenceJobStatus, PublicInferenceError } from "../inference";
import type { LyriaGenerationSettings } from "../lyria";
import type { MusicalKey } from "../musical-keys";
import type {
  PlaybackIntent,
  SampleGenerationType,
  SoundFxRecipe,
  SoundFxStyle,
  StoredSampleRecipe,
  ToneRecipe,
} from "./generated-audio-recipes";
import type { ToneGenerationType } from "./tone-types";

// Projects and variations as the API answers them. `GeneratedAudio…` is what all kinds have in
// common; each kind's own shapes extend it. Timestamps are ISO 8601 texts in UTC.

export interface VariationTrim {
  startFrame: number;
  endFrame: number;
}

/** All null until the variation has its audio. */
export interface VariationAudio {
  sourceSampleRateHz: number | null;
  sourceChannelCount: number | null;
  sourceFrameCount: number | null;
  trim: VariationTrim | null;
}

/** One take of a project. Status, progress, prompts, seed and error are its latest attempt's. */
export interface GeneratedAudioVariationView extends VariationAudio {
  id: string;
  ordinal: number;
  isOfficial: boolean;
  preparationJobId: string | null;
  preparationStatus: InferenceJobStatus | null;
  preparationProgress: number | null;
  generationJobId: string;
  retryOfJobId: string | null;
  status: InferenceJobStatus;
  progress: number;
  /** What the audio model is given. */
  prompt: string;
  /** The user's own words. */
  originalPrompt: string | null;
  modelId: string;
  seconds: number | null;
  seed: number | null;
  resolvedSeed: number | null;
  error: PublicInferenceError | null;
  createdAt: string;
  updatedAt: string;
}

/** The take that stands for its project in a list: the official one, else the latest. */
export interface GeneratedAudioPreviewVariation extends VariationAudio {
  id: string;
  /** Also the `revision` under which its audio and peaks are asked for. */
  completedGenerationJobId: string | null;
}

export interface GeneratedAudioProjectSummary<Preview = GeneratedAudioPreviewVariation> {
  id: string;
  title: string;
  initialUserPrompt: string;
  officialVariationId: string | null;
  latestVariationId: string | null;
  previewVariation: Preview | null;
  /** The status of the latest variation. */
  status: InferenceJobStatus | "empty";
  variationCount: number;
  createdAt: string;
  updatedAt: string;
}

export type GeneratedAudioProjectView<
  Summary = GeneratedAudioProjectSummary,
  Variation = GeneratedAudioVariationView,
> = Summary & { variations: Variation[] };

/** The answer to creating a project and to adding a variation. */
export interface AcceptedVariation<Project = GeneratedAudioProjectView> {
  project: Project;
  variationId: string;
}

// Samples

export interface SampleVariationView extends GeneratedAudioVariationView, LyriaGenerationSettings {
  sampleProjectId: string;
  generatedText: string | null;
  tempoBpm: number;
  musicalKey: MusicalKey;
  sampleRecipe: StoredSampleRecipe;
}

export interface SamplePreviewVariation extends GeneratedAudioPreviewVariation {
  generationType: SampleGenerationType;
  playbackIntent: PlaybackIntent;
}

export interface SampleProjectSummary extends GeneratedAudioProjectSummary<SamplePreviewVariation> {
  tempoBpm: number | null;
  tags: GeneratedAudioTagRef[];
}

// Sound FX

export interface SoundFxVariationView extends GeneratedAudioVariationView {
  soundFxProjectId: string;
  soundFxRecipe: SoundFxRecipe;
}

export interface SoundFxPreviewVariation extends GeneratedAudioPreviewVariation {
  style: SoundFxStyle;
  playbackIntent: PlaybackIntent;
}

export interface SoundFxProjectSummary
  extends GeneratedAudioProjectSummary<SoundFxPreviewVariation> {
  tags: GeneratedAudioTagRef[];
}

// Tones

export interface ToneVariationView extends GeneratedAudioVariationView {
  toneProjectId: string;
  tempoBpm: number;
  musicalKey: MusicalKey;
  generationType: ToneGenerationType;
  toneRecipe: ToneRecipe;
}

export interface TonePreviewVariation extends GeneratedAudioPreviewVariation {
  generationType: ToneGenerationType;
}

export interface ToneProjectSummary extends GeneratedAudioProjectSummary<TonePreviewVariation> {
  tempoBpm: number | null;
}
