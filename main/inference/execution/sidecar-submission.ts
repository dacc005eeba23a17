import { libraryPathFromStored } from "../artifacts/generated-artifacts";
import type { InferenceJob, InferenceJobOf } from "../jobs/inference-job";
import { requireCurrentModelRoot } from "../local-models";
import type { QwenPayload, SidecarJobSubmission, StableAudioPayload } from "../sidecar/protocol";

/** Fails with `ModelUnavailableError` when the model is no longer the one the job was queued for. */
export function sidecarSubmission(
  job: InferenceJob,
  a2aAudioPath: string | null,
): SidecarJobSubmission {
  const { id: jobId, modelId } = job;
  switch (job.kind) {
    case "stable-audio":
      return { jobId, kind: job.kind, modelId, payload: stableAudioPayload(job, a2aAudioPath) };
    case "qwen":
      return { jobId, kind: job.kind, modelId, payload: qwenPayload(job) };
    case "lyria":
      throw new Error("Lyria jobs cannot be sent to the sidecar");
  }
}

function stableAudioPayload(
  job: InferenceJobOf<"stable-audio">,
  a2aAudioPath: string | null,
): StableAudioPayload {
  const { request } = job;
  if (!job.tempOutputPath) throw new Error("Stable Audio job has no temporary output path");
  if (!request.weightsPath) throw new Error("Local Stable Audio job has no weights path");
  return {
    prompt: request.prompt,
    outputPath: libraryPathFromStored(job.tempOutputPath),
    weightsPath: requireCurrentModelRoot(job.modelId, request.weightsPath),
    seconds: request.seconds,
    steps: request.steps,
    seed: request.seed,
    cfg: request.cfg,
    negativePrompt: request.negativePrompt,
    a2aAudioPath,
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
