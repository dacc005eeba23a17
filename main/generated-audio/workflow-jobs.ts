import { randomUUID } from "node:crypto";
import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import type { MusicalKey } from "../../shared/musical-keys";
import { prepareOutputPaths } from "../inference/artifacts/generated-artifacts";
import type {
  NewInferenceJob,
  QwenJobRequest,
  StableAudioJobRequest,
} from "../inference/jobs/inference-job";
import { ownerReference } from "../inference/jobs/job-owners";
import {
  installedPromptAssistModel,
  requireInstalledModelRoot,
  type StableAudioTarget,
  targetJobFields,
} from "../inference/local-models";
import type { McpRequestIdentity } from "../services/mcp-request-deduplication";

// The jobs that a new variation begins with.

interface AudioOrder {
  target: StableAudioTarget;
  recipe: {
    durationSeconds: number;
    seed: number;
    tempoBpm?: number | null;
    musicalKey?: MusicalKey;
  };
  request: Pick<StableAudioJobRequest, "prompt" | "originalPrompt" | "title"> &
    Partial<StableAudioJobRequest>;
  /** The job that it waits for. */
  preparationJob?: NewInferenceJob;
  mcp?: McpRequestIdentity;
}

export function newStableAudioJob(
  kind: GeneratedAudioProjectKind,
  variationId: string,
  { target, recipe, request, preparationJob, mcp }: AudioOrder,
): NewInferenceJob {
  const id = randomUUID();
  return {
    id,
    kind: "stable-audio",
    modelId: target.id,
    blockedByJobId: preparationJob?.id ?? null,
    request: {
      seconds: recipe.durationSeconds,
      tempoBpm: recipe.tempoBpm ?? null,
      musicalKey: recipe.musicalKey ?? null,
      seed: recipe.seed,
      weightsPath: target.weightsPath,
      steps: 8,
      cfg: 1,
      negativePrompt: null,
      audioInputId: null,
      audioInputStrength: null,
      sigmaMax: 1,
      ...request,
    },
    ...ownerReference(kind, variationId),
    ...targetJobFields(target),
    ...prepareOutputPaths(kind, target.id, id),
    ...(mcp && mcpJobFields(mcp)),
  };
}

type Question = Pick<
  QwenJobRequest,
  "prompt" | "operation" | "system" | "maxTokens" | "temperature"
> &
  Partial<Pick<QwenJobRequest, "currentTags" | "examples">>;

/** Nothing when no language model is installed: the audio is then made from the user's own words. */
export function newTextJob(
  kind: GeneratedAudioProjectKind,
  variationId: string,
  question: Question,
): NewInferenceJob | undefined {
  const model = installedPromptAssistModel();
  if (!model) return undefined;
  return {
    id: randomUUID(),
    kind: "qwen",
    modelId: model.id,
    request: {
      modelSize: model.modelSize,
      modelPath: requireInstalledModelRoot(model.id),
      currentTags: null,
      examples: null,
      ...question,
    },
    ...ownerReference(kind, variationId),
  };
}

export function mcpJobFields({ requestId, digest }: McpRequestIdentity) {
  return { submissionSource: "mcp" as const, mcpRequest: { requestId, digest } };
}
