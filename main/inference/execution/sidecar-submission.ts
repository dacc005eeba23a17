import { libraryPathFromStored } from "../artifacts/generated-artifacts";
import type { InferenceJob, InferenceJobOf } from "../jobs/inference-job";
import { requireCurrentModelRoot } from "../local-models";
import type { QwenPayload, SidecarJobSubmission, StableAudioPayload } from "../sidecar/protocol";

/** Fails with `ModelUnavailableError` when the model is no longer the one the job was queued for. */
export function sidecarSubmission(job: InferenceJob): SidecarJobSubmission {
  const { id: jobId, modelId } = job;
  switch (job.kind) {
    case "stable-audio":
      return { jobId, kind: job.kind, modelId, payload: stableAudioPayload(job) };
    case "qwen":
      return { jobId, kind: job.kind, modelId, payload: qwenPayload(job) };
    case "lyria":
      throw new Error("Lyria jobs cannot be sent to the sidecar");
  }
}

function stableAudioPayload(job: InferenceJobOf<"stable-audio">): StableAudioPayload {
  const { request } = job;
  if (!job.tempOutputPath) throw new Error("Stable Audio job has no temporary output path");
  if (!request.weightsPath) throw new Error("Local Stable Audio job has no weights path");
  if (request.audioInputId) throw new Error("This version cannot generate from an audio input");
  return {
    prompt: request.prompt,
    outputPath: libraryPathFromStored(job.tempOutputPath),
    weightsPath: requireCurrentModelRoot(job.modelId, request.weightsPath),
    seconds: request.seconds,
    steps: request.steps,
    seed: request.seed,
    cfg: request.cfg,
    negativePrompt: request.negativePrompt,
    a2aAudioPath: null,
    sigmaMax: request.sigmaMax,
  };
}

function qwenPayload({ modelId, request }: InferenceJobOf<"qwen">): QwenPayload {
  return {
    prompt: request.prompt,
    system: request.system,
    modelSize: request.modelSize,
    modelPath: requireCurrentModelRoot(modelId, request.modelPath),
    maxTokens: request.maxTokens,
    temperature: request.temperature,
    examples: request.examples,
  };
}
