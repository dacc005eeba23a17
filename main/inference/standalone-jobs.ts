/*
 * Turns loosely filled input into a complete request and queues it as a job that no project owns.
 * Both starters resolve the model, ask whether work can be queued, build the request and only then
 * insert the row through `submitFiniteWork`. Bad input therefore throws before a row exists.
 * Defaults are filled in while the request is built, so the stored job spells out the values it
 * runs with.
 */
import { randomUUID } from "node:crypto";
import { InvalidRequestError } from "../../shared/errors";
import { finiteNumber, integerBetween } from "../../shared/fields";
import type { QwenExample, QwenOperation } from "../../shared/inference";
import { type MusicalKey, promptWithMusicalKey } from "../../shared/musical-keys";
import { assertInferenceCanBeQueued, submitFiniteWork } from "./admission";
import { prepareOutputPaths } from "./artifacts/generated-artifacts";
import type { InferenceJob, QwenJobRequest, StableAudioJobRequest } from "./jobs/inference-job";
import { insertInferenceJob } from "./jobs/job-store";
import {
  requireInstalledModelRoot,
  resolveStableAudioTarget,
  type StableAudioTarget,
  targetJobFields,
} from "./local-models";
import { maxSecondsForModel, parseSeconds, stableAudioSeed } from "./stable-audio-parameters";

// Standalone jobs, which belong to no project.

export interface StandaloneGenerateInput {
  modelId: string;
  prompt: string;
  originalPrompt?: string | null;
  title?: string | null;
  /**
   * The first number in a text counts and is held between 1 and the model's limit. Without a
   * usable number it is 30 before that limit applies.
   */
  seconds?: number | string;
  tempoBpm?: number;
  musicalKey?: MusicalKey | null;
  steps?: number;
  /**
   * A missing seed or -1 is replaced by a random one before the job is stored, so the row holds
   * the seed that was drawn.
   */
  seed?: number;
  cfg?: number;
  negativePrompt?: string | null;
  /** Refuses tags that a sample couldn't have. There is no project to carry them. */
  checkTags?(): void;
}

export interface QwenJobInput {
  modelId: string;
  modelSize: string;
  prompt: string;
  operation?: QwenOperation | null;
  system?: string | null;
  currentTags?: string[] | null;
  maxTokens?: number;
  temperature?: number;
  examples?: QwenExample[] | null;
}

export async function startGenerateJob(input: StandaloneGenerateInput): Promise<InferenceJob> {
  const target = resolveStableAudioTarget(input.modelId);
  assertInferenceCanBeQueued(target.id);
  const request = stableAudioRequest(input, target);
  // This runs after the request's own checks but before submission, so tags that are refused leave
  // no job behind.
  input.checkTags?.();

  // The row and its output paths must carry the same id, so it is drawn once, ahead of the
  // callback that uses it twice.
  const id = randomUUID();
  return submitFiniteWork(target.id, () =>
    insertInferenceJob({
      id,
      kind: "stable-audio",
      modelId: target.id,
      request,
      ...targetJobFields(target),
      ...prepareOutputPaths(null, target.id, id),
    }),
  );
}

export async function startQwenJob({ modelId, ...input }: QwenJobInput): Promise<InferenceJob> {
  const modelPath = requireInstalledModelRoot(modelId);
  assertInferenceCanBeQueued(modelId);
  const operation = input.operation ?? null;
  // Only these two operations keep tags, with an empty list when none are given. Any other
  // operation stores null, even if the caller sent tags.
  const choosesTags = operation === "sample-preparation" || operation === "sound-fx-preparation";
  const request: QwenJobRequest = {
    prompt: requiredPrompt(input.prompt),
    operation,
    system: input.system ?? null,
    currentTags: choosesTags ? (input.currentTags ?? []) : null,
    modelSize: input.modelSize,
    modelPath,
    maxTokens: integerBetween("maxTokens", input.maxTokens ?? 512, 1, 32_768),
    temperature: finiteNumber("temperature", input.temperature ?? 0.3, 0, 5),
    examples: input.examples ?? null,
  };
  return submitFiniteWork(modelId, () =>
    insertInferenceJob({ id: randomUUID(), kind: "qwen", modelId, request }),
  );
}

function stableAudioRequest(
  input: StandaloneGenerateInput,
  target: StableAudioTarget,
): StableAudioJobRequest {
  // Defaults replace undefined only. The 8 steps and cfg of 1 lie inside the cloud's ranges as
  // well as the local ones, so they suit either target.
  const { tempoBpm, musicalKey = null, steps = 8, cfg = 1 } = input;
  // The cloud has narrower ranges: 4 to 8 steps instead of 1 to 50, and a cfg from 1 to 25, where
  // a local model is given no bounds. So 20 steps pass locally and are refused for the cloud.
  const isCloud = target.executionBackend === "stability";
  return {
    prompt: promptWithMusicalKey(requiredPrompt(input.prompt), musicalKey),
    originalPrompt: input.originalPrompt?.trim() || null,
    title: input.title?.trim() || null,
    seconds: parseSeconds(input.seconds, maxSecondsForModel(target.id)),
    tempoBpm: tempoBpm === undefined ? null : integerBetween("tempoBpm", tempoBpm, 1, 999),
    musicalKey,
    steps: isCloud ? integerBetween("steps", steps, 4, 8) : integerBetween("steps", steps, 1, 50),
    seed: stableAudioSeed(input.seed),
    cfg: isCloud ? finiteNumber("cfg", cfg, 1, 25) : finiteNumber("cfg", cfg),
    negativePrompt: input.negativePrompt ?? null,
    weightsPath: target.weightsPath,
    audioInputId: null,
    audioInputStrength: null,
    sigmaMax: 1,
  };
}

function requiredPrompt(prompt: string) {
  // A prompt of blanks alone counts as missing, and the trimmed text is what gets stored.
  const trimmed = prompt.trim();
  if (!trimmed) throw new InvalidRequestError("Prompt is required");
  return trimmed;
}
