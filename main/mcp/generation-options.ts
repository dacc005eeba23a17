/*
 * Tells an AI client what it may choose for a kind of audio: the models with their availability
 * and duration limits, the input schema, known tags and instructions. The same check that refuses
 * a call for an unavailable model, `assertModelAvailable`, also fills the `available` flag, so the
 * list and the refusals agree.
 */
import { CLOUD_MODELS, cloudProviderForModel } from "../../shared/cloud-generation";
import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import { TONE_TYPE_DEFINITIONS } from "../../shared/kinds/tone-types";
import { isLyriaModelId, LYRIA_CLIP_MODEL_ID } from "../../shared/lyria";
import { getCatalogModel } from "../models/catalog";
import { ModelStorageUnavailableError } from "../models/storage-root";
import { isModelInstalled } from "../models/store/store";
import { assertMcpGenerationAllowed, McpAccessError } from "../services/mcp-preferences";
import { MCP_INSTRUCTIONS } from "./catalog";
import { generationSchemas } from "./input-schemas";
import { MCP_KINDS } from "./kinds";

const MAX_LISTED_TAGS = 500;

export async function generationOptions(kind: GeneratedAudioProjectKind) {
  const { modelIds, tags } = MCP_KINDS[kind];
  return {
    kind,
    models: await Promise.all(modelIds.map(modelOption)),
    parameters: generationSchemas[kind].jsonSchema(),
    toneTypes: kind === "tone" ? TONE_TYPE_DEFINITIONS : undefined,
    tags: (await tags?.listNames())?.slice(0, MAX_LISTED_TAGS),
    instructions: MCP_INSTRUCTIONS,
  };
}

/**
 * Permission is checked first, for local and cloud models alike. A cloud model needs nothing more,
 * while a local one must be in the catalog and installed.
 */
export async function assertModelAvailable(modelId: string) {
  await assertMcpGenerationAllowed(modelId);
  if (cloudProviderForModel(modelId)) return;
  const model = getCatalogModel(modelId);
  if (!model || !isModelInstalled(model.id)) {
    throw new McpAccessError(
      "model_unavailable",
      "The selected model is not installed. Select an available model from get_generation_options or install it in Tolmira.",
    );
  }
}

async function modelOption(id: string) {
  return {
    id,
    name: (CLOUD_MODELS.find((model) => model.id === id) ?? getCatalogModel(id))?.name,
    available: await isAvailable(id),
    backend: cloudProviderForModel(id) ? "cloud" : "local",
    ...durationOf(id),
  };
}

/**
 * Turns the expected refusals into false. Any other error is rethrown and fails the whole answer,
 * because `Promise.all` rejects with it.
 */
async function isAvailable(modelId: string) {
  try {
    await assertModelAvailable(modelId);
    return true;
  } catch (error) {
    // While the drive of the installed models is away, the cloud's may still be had.
    if (error instanceof ModelStorageUnavailableError) return false;
    if (error instanceof McpAccessError) return false;
    throw error;
  }
}

/**
 * An id containing "small" gives 120 seconds and any other local one 380, both exact. Lyria models
 * have no maximum to state, so they get null and a mode: fixed for the clip model, guided by the
 * prompt for the rest.
 */
function durationOf(modelId: string) {
  if (!isLyriaModelId(modelId)) {
    return { maxDurationSeconds: modelId.includes("small") ? 120 : 380, durationMode: "exact" };
  }
  const durationMode = modelId === LYRIA_CLIP_MODEL_ID ? "fixed-30-seconds" : "prompt-guided";
  return { maxDurationSeconds: null, durationMode };
}
