import type { GeneratedAudioProjectKind } from "./generated-audio";
import { isLyriaModelId, LYRIA_CLIP_MODEL_ID, LYRIA_MODELS, LYRIA_SONG_MODEL_ID } from "./lyria";

export const STABILITY_MODEL_ID = "stability-stable-audio-3";
/** What Stability itself calls the model. */
export const STABILITY_PROVIDER_MODEL_ID = "stable-audio-3";
export const STABILITY_MODEL_LABEL = "Stable Audio 3 (Cloud)";

export const CLOUD_MODELS = [
  ...LYRIA_MODELS,
  { id: STABILITY_MODEL_ID, name: STABILITY_MODEL_LABEL },
] as const;

/** The same words name the stored API keys. */
export const CLOUD_GENERATION_PROVIDERS = ["stability", "gemini"] as const;
export type CloudGenerationProvider = (typeof CLOUD_GENERATION_PROVIDERS)[number];

export const PROVIDER_NAMES = { stability: "Stability", gemini: "Google" };

export interface CloudGenerationStatus {
  stabilityConfigured: boolean;
  geminiConfigured: boolean;
  defaultCloudGenerationProvider: CloudGenerationProvider;
}

/** Null for a model that runs on this machine. */
export function cloudProviderForModel(modelId: string): CloudGenerationProvider | null {
  if (modelId === STABILITY_MODEL_ID) return "stability";
  return isLyriaModelId(modelId) ? "gemini" : null;
}

/** The cloud model that a composer preselects, or null when no configured provider can serve. */
export function defaultCloudModel(
  status: CloudGenerationStatus,
  owner: GeneratedAudioProjectKind,
  hasAudioInput = false,
) {
  const lyriaIsPreferred =
    status.geminiConfigured &&
    !hasAudioInput &&
    (!status.stabilityConfigured || status.defaultCloudGenerationProvider === "gemini");
  if (lyriaIsPreferred && owner === "sample") return LYRIA_CLIP_MODEL_ID;
  if (lyriaIsPreferred && owner === "song") return LYRIA_SONG_MODEL_ID;
  return status.stabilityConfigured ? STABILITY_MODEL_ID : null;
}
