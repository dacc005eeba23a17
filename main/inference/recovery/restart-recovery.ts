import { lstatSync } from "node:fs";
import { reportDiagnosticError } from "../../frame/diagnostics";
import { isConfirmedAbsence } from "../../frame/storage-errors";
import {
  libraryPathFromStored,
  partialPathForAudio,
  removeJobFiles,
  removePartial,
  stableAudioPathFromJob,
} from "../artifacts/generated-artifacts";
import {
  ArtifactFinalizationError,
  awaitingRepair,
  ensureStableAudioArtifacts,
  validateWaveFile,
} from "../artifacts/published-audio";
import { finalizeAudioJob, moveIntoPlace, publishedResult } from "../artifacts/publishing";
import { MalformedWaveError, type WaveMetadata } from "../artifacts/wave-files";
import { type Engine, reconcileAllWorkflows } from "../engine";
import type { InferenceJob } from "../jobs/inference-job";
import { updateInferenceJob } from "../jobs/job-store";
import { listRecoverableStableAudioJobs } from "../jobs/status-repair";

/**
 * Completes every job whose audio the last run finished, removes what it left half made, and lets
 * the kinds catch up. `repairedJobs` are those whose status this start has had to change.
 */
export async function recoverAudioOfLastRun(engine: Engine, repairedJobs: InferenceJob[]) {
  const recoverable = await listRecoverableStableAudioJobs();
  for (const job of repairedJobs) {
    if (recoverable.some(({ id }) => id === job.id)) continue;
    await (job.status === "cancelled" ? removeJobFiles(job) : removePartial(job.tempOutputPath));
  }
  for (const job of recoverable) {
    await recoverJob(engine, job).catch((error: unknown) =>
      reportDiagnosticError("Recovering completed Stable Audio job", error),
    );
  }
  await reconcileAllWorkflows(engine);
}

async function recoverJob(engine: Engine, job: InferenceJob) {
  const outputPath = outputPathOf(job);
  if (!outputPath) return;
  const metadata =
    measureIfWhole(outputPath) ?? (await publishRecoverableCloudPartial(job, outputPath));
  if (!metadata) return removeJobFiles(job);
  if (job.status === "queued" && !(await takeOutOfQueue(job))) return;

  try {
    await finalizeRecovered(engine, job, outputPath, metadata);
  } catch (error) {
    if (!(error instanceof ArtifactFinalizationError)) throw error;
    await updateInferenceJob(job.id, {
      ...error.jobFailure,
      finished: true,
      onlyIfStatuses: ["interrupted"],
    });
  }
  await removePartial(job.tempOutputPath);
}

function outputPathOf(job: InferenceJob) {
  try {
    return stableAudioPathFromJob(job);
  } catch (error) {
    reportDiagnosticError("Resolving a recovered Stable Audio output path", error);
    return null;
  }
}

/** Null for a file that is missing or malformed. One that merely can't be read now may be whole. */
function measureIfWhole(path: string): WaveMetadata | null {
  try {
    return validateWaveFile(path);
  } catch (error) {
    const cause = error instanceof Error ? error.cause : undefined;
    if (cause instanceof MalformedWaveError || isConfirmedAbsence(cause)) return null;
    throw error;
  }
}

/** A download that reads as a WAV is complete. The sidecar's partial file gives no such promise. */
async function publishRecoverableCloudPartial(job: InferenceJob, outputPath: string) {
  if (job.executionBackend === "local" || !job.tempOutputPath) return null;
  const partialPath = libraryPathFromStored(job.tempOutputPath);
  if (partialPath !== partialPathForAudio(outputPath)) {
    throw new Error("Stored Cloud partial does not match its job");
  }
  const metadata = measureIfWhole(partialPath);
  if (!metadata) return null;
  await removePartial(outputPath);
  await moveIntoPlace(partialPath, outputPath);
  return metadata;
}

function takeOutOfQueue(job: InferenceJob) {
  return updateInferenceJob(job.id, {
    ...awaitingRepair("Published Cloud audio requires restart recovery"),
    finished: true,
    onlyIfStatuses: ["queued"],
  });
}

async function finalizeRecovered(
  engine: Engine,
  job: InferenceJob,
  outputPath: string,
  metadata: WaveMetadata,
) {
  const result = {
    ...job.result,
    ...publishedResult(job, outputPath, metadata),
    bytes: lstatSync(outputPath).size,
    ...(job.kind === "stable-audio" && { seed: job.request.seed }),
    recoveredAfterRestart: true,
  };
  await ensureStableAudioArtifacts(outputPath, metadata, { result });
  if (!(await finalizeAudioJob(engine, job, { outputPath, result, metadata }, ["interrupted"]))) {
    throw new Error(`Inference job ${job.id} changed during recovery`);
  }
}
