import {
  type CloudGenerationStatus,
  defaultCloudModel,
  STABILITY_MODEL_ID,
} from "../cloud-generation";
import { isOneOf } from "../guards";
import { isLyriaModelId, LYRIA_CLIP_MODEL_ID, LYRIA_MODEL_IDS } from "../lyria";
import {
  defaultSampleFormat,
  SAMPLE_GENERATION_TYPES,
  SAMPLE_MODEL_IDS,
  type SampleModelId,
} from "./generated-audio-recipes";
import { musicModelParameters } from "./model-parameters";

// Every sample model makes both types of sample, so the type never narrows the choice of a model.

/** In the order of the model chooser. */
export const SAMPLE_COMPOSER_MODEL_IDS = [
  ...LYRIA_MODEL_IDS,
  "stable-audio-3-small-music",
  "stable-audio-3-medium",
  STABILITY_MODEL_ID,
] as const;

export const DEFAULT_SAMPLE_SECONDS = 8;
const DEFAULT_LYRIA_SECONDS = 30;

/** "Band" and "Solo". */
export const SAMPLE_TYPE_OPTIONS = SAMPLE_GENERATION_TYPES.map((id) => ({
  id,
  label: defaultSampleFormat(id),
}));

/** The same types as the editor's Type select names them. */
export const SAMPLE_EDITOR_TYPE_OPTIONS = [
  { id: "music", label: "Music" },
  { id: "instrument", label: "Instrument" },
] as const;

export function isSampleModelId(value: unknown): value is SampleModelId {
  return isOneOf(value, SAMPLE_MODEL_IDS);
}

export function sampleModelParameters(modelId: SampleModelId) {
  const seconds = isLyriaModelId(modelId) ? DEFAULT_LYRIA_SECONDS : DEFAULT_SAMPLE_SECONDS;
  return musicModelParameters(modelId, seconds);
}

/** Without a cloud status, a provider counts as configured when its model is offered. */
export function preferredSampleModel(
  offeredIds: readonly string[],
  cloudStatus?: CloudGenerationStatus | null,
): SampleModelId | null {
  const cloudModel = defaultCloudModel(
    cloudStatus ?? {
      stabilityConfigured: offeredIds.includes(STABILITY_MODEL_ID),
      geminiConfigured: offeredIds.includes(LYRIA_CLIP_MODEL_ID),
      defaultCloudGenerationProvider: "stability",
    },
    "sample",
  );
  const preference = ["stable-audio-3-medium", "stable-audio-3-small-music", cloudModel] as const;
  return preference.find((id) => id !== null && offeredIds.includes(id)) ?? null;
}
