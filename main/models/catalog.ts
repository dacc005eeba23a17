import type { ModelIntent } from "../../shared/models";
import { MUSIC_MODELS } from "./catalog-entries/music";
import { PROMPT_MODELS } from "./catalog-entries/prompts";
import { SPEECH_MODELS } from "./catalog-entries/speech";
import type { CatalogModel, CatalogModelSource } from "./catalog-model";
import { DownloadError } from "./downloads/download-error";

export const INTENT_LABELS: Record<ModelIntent, string> = {
  "loops-and-sfx": "Loops, textures, and effects",
  "live-instrument": "Live playable instrument",
  "song-and-vocals": "Song and vocal music",
  "text-to-speech": "Voice cloning and TTS",
  "prompt-assist": "Prompt enhancement",
};

export const INTENT_ORDER = Object.keys(INTENT_LABELS) as readonly ModelIntent[];

/** After changing an entry's `sources`, run `npm run model-lock`. */
export const CATALOG: readonly CatalogModel[] = [
  ...MUSIC_MODELS,
  ...SPEECH_MODELS,
  ...PROMPT_MODELS,
];

export function getCatalogModel(id: string): CatalogModel | undefined {
  return CATALOG.find((model) => model.id === id);
}

export function requireCatalogModel(modelId: string) {
  const model = getCatalogModel(modelId);
  if (!model) throw new DownloadError(`Unknown model: ${modelId}`, "not_found");
  return model;
}

/** Whether a file of the source's repository belongs to the package. Exclusions win. */
export function artifactIncluded(source: CatalogModelSource, filePath: string) {
  const { includePrefixes = [], excludePrefixes = [], excludeBasenames = [] } = source;
  const path = filePath.replaceAll("\\", "/");
  if (excludeBasenames.includes(path.slice(path.lastIndexOf("/") + 1))) return false;
  // An exclusion matches as plain text, an inclusion only whole file and folder names.
  if (excludePrefixes.some((prefix) => path.startsWith(prefix) || `${path}/` === prefix)) {
    return false;
  }
  return (
    includePrefixes.length === 0 ||
    includePrefixes.some((prefix) => `${path}/`.startsWith(prefix.replace(/\/?$/, "/")))
  );
}
