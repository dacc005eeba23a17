import { lstat, rm, writeFile } from "node:fs/promises";
import type { McpRequestIdentity } from "../../services/mcp-request-deduplication";
import {
  libraryPathFromStored,
  lyriaReceivedPaths,
  partialPathForAudio,
  prepareOutputFolder,
  removePartial,
  stableAudioPathFromJob,
} from "../artifacts/generated-artifacts";
import { awaitingRepair, measureIfWhole, validateWaveFile } from "../artifacts/published-audio";
import { completeStableAudioJob, moveIntoLibrary } from "../artifacts/publishing";
import type { Engine } from "../engine";
import { type JobFailure, persistTerminalState } from "../execution/terminal-writes";
import { GeminiApiError, RepairNotRetryableError } from "../inference-errors";
import type { InferenceJob } from "../jobs/inference-job";
import { claimArtifactFinalizationRepair, requireInferenceJob } from "../jobs/job-store";
import { decodeProviderAudio, isRefusalOfData } from "./audio-toolbox";

// Google hands over the audio once and keeps nothing. So its bytes are stored as they came, before
// anything is made of them, and stay until the job is completed.

/** What every failed Lyria job has for the log. The user reads the sentence of its code. */
export const LYRIA_FAILED = "Google generation could not be completed.";

export async function storeReceivedLyria(job: InferenceJob, audio: Buffer) {
  const { received, staging } = lyriaReceivedPaths(stableAudioPathFromJob(job));
  prepareOutputFolder(job);
  await rm(staging, { force: true });
  await writeFile(staging, audio, { flag: "wx", mode: 0o600 });
  await moveIntoLibrary(staging, received);
}

/** Leaves a valid WAV in the job's partial file. */
export async function decodeReceivedLyria(job: InferenceJob, signal?: AbortSignal) {
  if (!job.tempOutputPath) throw new Error("Lyria output path is missing");
  const outputPath = stableAudioPathFromJob(job);
  const partialPath = libraryPathFromStored(job.tempOutputPath);
  if (partialPath !== partialPathForAudio(outputPath)) {
    throw new Error("Invalid Lyria temporary path");
  }
  await removePartial(partialPath);
  await decodeProviderAudio(lyriaReceivedPaths(outputPath).received, partialPath, signal);
  validateWaveFile(partialPath);
}

export async function completeLyriaResult(engine: Engine, job: InferenceJob, signal?: AbortSignal) {
  if (!job.tempOutputPath || !job.outputPath) throw new Error("Lyria output paths are missing");
  const outputPath = stableAudioPathFromJob(job);
  const isPublished = measureIfWhole(outputPath) !== null;
  if (!isPublished) {
    await removePartial(outputPath);
    await decodeReceivedLyria(job, signal);
  }
  const { size } = await lstat(isPublished ? outputPath : job.tempOutputPath);
  await completeStableAudioJob(engine, job, { outputPath: job.tempOutputPath, bytes: size });
  await removePartial(lyriaReceivedPaths(outputPath).received);
}

/**
 * Completes the job from what it has received, beside the queue. Data that the decoder refuses once
 * more is given up, so that the next retry can ask Google again.
 */
export async function repairLyriaResult(
  engine: Engine,
  job: InferenceJob,
  mcpRequest?: McpRequestIdentity,
) {
  if (!(await claimArtifactFinalizationRepair(job.id, mcpRequest))) {
    throw new RepairNotRetryableError("This result is no longer repairable");
  }
  const endAs = (failure: JobFailure) => {
    const patch = { ...failure, onlyIfStatuses: ["running" as const] };
    return persistTerminalState(engine, job.id, patch, "Restoring failed Lyria repair");
  };
  try {
    await completeLyriaResult(engine, job);
  } catch (error) {
    if (!isRefusalOfData(error)) {
      await endAs(awaitingRepair(LYRIA_FAILED, error));
      throw error;
    }
    const errorCode = "gemini_invalid_response";
    await endAs({ status: "failed", errorCode, errorMessage: LYRIA_FAILED });
    throw new GeminiApiError(errorCode, "Google returned an invalid or unsupported result.");
  }
  return requireInferenceJob(job.id);
}
