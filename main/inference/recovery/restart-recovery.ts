/*
 * Settles at start the jobs and files that an earlier run left behind. Leftovers of repaired jobs
 * with nothing to recover go first; then each recoverable job is completed from whole audio or
 * loses its files. Jobs are handled one after another, and an error in one is reported without
 * stopping the rest. Workflows are reconciled last, so that they see the final states.
 */
import { reportDiagnosticError } from "../../frame/diagnostics";
import {
  lyriaReceivedPaths,
  removeJobFiles,
  removePartial,
  removeReceivedLyria,
  stableAudioPathFromJob,
} from "../artifacts/generated-artifacts";
import {
  ArtifactFinalizationError,
  awaitingRepair,
  ensureStableAudioArtifacts,
  measureIfWhole,
} from "../artifacts/published-audio";
import { finalizeAudioJob, recoveredResult } from "../artifacts/publishing";
import type { WaveMetadata } from "../artifacts/wave-files";
import { type Engine, reconcileAllWorkflows } from "../engine";
import type { InferenceJob } from "../jobs/inference-job";
import { updateInferenceJob } from "../jobs/job-store";
import { listRecoverableStableAudioJobs } from "../jobs/status-repair";
import { hasReceivedLyria, publishRecoverableCloudPartial } from "./paid-audio";

/**
 * Completes every job whose audio the last run finished, removes what it left half made, and lets
 * the kinds catch up. `repairedJobs` are those whose status this start has had to change.
 */
export async function recoverAudioOfLastRun(engine: Engine, repairedJobs: InferenceJob[]) {
  const recoverable = await listRecoverableStableAudioJobs();
  for (const job of repairedJobs) {
    // The partial of a recoverable job must survive this loop, as it may be the very audio that is
    // published below.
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
  if (job.kind === "lyria") await decodeWhatWasReceived(job, outputPath);
  const metadata =
    measureIfWhole(outputPath) ?? (await publishRecoverableCloudPartial(job, outputPath));
  // Reached only when both places were read and neither holds whole audio. A failing read has to
  // throw before this, or audio that may be whole would be deleted.
  if (!metadata) return removeJobFiles(job);
  // Finalization below accepts only `interrupted`, so a queued job is moved out of the queue
  // first. If it is no longer queued, it is left alone.
  if (job.status === "queued" && !(await takeOutOfQueue(job))) return;

  try {
    await finalizeRecovered(engine, job, outputPath, metadata);
    // Comes after finalization, so a failure there keeps the received bytes.
    await removeReceivedLyria(job);
  } catch (error) {
    // Other errors go to the loop's reporter and leave the partial in place.
    if (!(error instanceof ArtifactFinalizationError)) throw error;
    await updateInferenceJob(job.id, {
      ...error.jobFailure,
      finished: true,
      onlyIfStatuses: ["interrupted"],
    });
  }
  // By now the whole audio lies at `outputPath`, even if finalization failed, so the partial isn't
  // needed for a repair.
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

/** Whatever fails here, the received bytes stay for a retry. */
async function decodeWhatWasReceived(job: InferenceJob, outputPath: string) {
  await removePartial(lyriaReceivedPaths(outputPath).staging);
  // Nothing to decode when the output is already whole or no bytes were received.
  if (measureIfWhole(outputPath) || !hasReceivedLyria(outputPath)) return;
  try {
    await (await import("../cloud/lyria-result")).decodeReceivedLyria(job);
  } catch (error) {
    reportDiagnosticError("Recovering received Lyria audio", error);
    // Clears what a failed decoding may have written, before the caller looks for a partial to
    // publish.
    await removePartial(job.tempOutputPath);
  }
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
  const result = { ...recoveredResult(job, outputPath, metadata), recoveredAfterRestart: true };
  await ensureStableAudioArtifacts(outputPath, metadata, { result });
  if (!(await finalizeAudioJob(engine, job, { outputPath, result, metadata }, ["interrupted"]))) {
    throw new Error(`Inference job ${job.id} changed during recovery`);
  }
}
