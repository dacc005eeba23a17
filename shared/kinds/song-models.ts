import {
  CLOUD_MODELS,
  type CloudGenerationStatus,
  cloudProviderForModel,
  defaultCloudModel,
  STABILITY_MODEL_ID,
} from "../cloud-generation";
import { isOneOf } from "../guards";
import { LYRIA_MODEL_IDS } from "../lyria";

/** The one model that makes songs on this machine. */
export const FIXED_SONG_MODEL = {
  id: "stable-audio-3-medium",
  name: "Stable Audio 3 Medium",
} as const;

export const SONG_MODELS = [FIXED_SONG_MODEL, ...CLOUD_MODELS] as const;

export const SONG_MODEL_IDS = [
  FIXED_SONG_MODEL.id,
  STABILITY_MODEL_ID,
  ...LYRIA_MODEL_IDS,
] as const;
export type SongModelId = (typeof SONG_MODEL_IDS)[number];

export function isSongModelId(value: unknown): value is SongModelId {
  return isOneOf(value, SONG_MODEL_IDS);
}

export function songModelsForCloudFeature(cloudGenerationEnabled: boolean) {
  return SONG_MODELS.filter(({ id }) => cloudGenerationEnabled || !cloudProviderForModel(id));
}

/** `stabilityConfigured` counts only while there is no cloud status. */
export function pickDefaultSongModel(
  localAvailable: boolean,
  stabilityConfigured: boolean,
  cloud?: CloudGenerationStatus,
): SongModelId {
  if (localAvailable) return FIXED_SONG_MODEL.id;
  if (cloud) return defaultCloudModel(cloud, "song") ?? FIXED_SONG_MODEL.id;
  return stabilityConfigured ? STABILITY_MODEL_ID : FIXED_SONG_MODEL.id;
}
