/*
 * Finishes a job whose audio exists but whose finalization failed, and settles its status when the
 * repair fails too. The job is claimed first; then its WAV is located, measured, given its
 * artifacts and recorded as completed. After a failure, the stored status and any cancellation
 * request decide how the job ends, not the kind of error. `engine.cancellationRequests` carries a
 * cancellation into the repair and is cleared for the job at the end.
 */
import { errorMessage } from "../../../shared/errors";
import { isTerminalInferenceStatus } from "../../../shared/inference";
import { reportDiagnosticError } from "../../frame/diagnostics";
import type { McpRequestIdentity } from "../../services/mcp-request-deduplication";
import {
  removeJobFiles,
  removePartial,
  stableAudioPathFromJob,
} from "../artifacts/generated-artifacts";
import {
  awaitingRepair,
  ensureStableAudioArtifacts,
  measureIfWhole,
  validateWaveFile,
} from "../artifacts/published-audio";
import { finalizeAudioJob, recoveredResult } from "../artifacts/publishing";
import type { Engine } from "../engine";
import { endAsCancelled, endAsFailed, readFinalizationState } from "../execution/terminal-writes";
import { recoverInferenceQueue } from "../generate-service";
import { RepairCancelledError, RepairNotRetryableError } from "../inference-errors";
import type { InferenceJob } from "../jobs/inference-job";
import { claimArtifactFinalizationRepair, getInferenceJob } from "../jobs/job-store";
import { WaveformPeakGenerationAbortedError } from "../peaks/waveform-peaks";
import { publishRecoverableCloudPartial } from "./paid-audio";

/**
 * Completes a job whose WAV is whole but could not be finalized, without generating again. It runs
 * beside the queue; the job counts as running meanwhile, and a local one can be cancelled.
 */
export async function repairStableAudioArtifactFinalization(
  engine: Engine,
  job: InferenceJob,
  mcpRequest?: McpRequestIdentity,
) {
  // Stands outside the `try`, so that a call without a claim doesn't clear a cancellation meant
  // for the repair that holds it.
  if (!(await claimArtifactFinalizationRepair(job.id, mcpRequest)))
    throw new RepairNotRetryableError();
  try {
    const repaired = await repair(engine, job);
    await verifyQueueAfterArtifactRepair(engine, job.id);
    return repaired;
  } catch (error) {
    // Only a cancelled end replaces the error. After any other failure the original error goes out
    // and a pause caused by this job stays.
    if ((await endFailedRepair(engine, job, error)) !== "cancelled") throw error;
    await verifyQueueAfterArtifactRepair(engine, job.id);
    throw new RepairCancelledError({ cause: error });
  } finally {
    // A request left behind would abort the next repair of this job.
    engine.cancellationRequests.delete(job.id);
  }
}

async function repair(engine: Engine, job: InferenceJob) {
  const shouldAbort = () => engine.cancellationRequests.has(job.id);
  const outputPath = stableAudioPathFromJob(job);
  // The answer isn't used: whatever lies at `outputPath` afterwards is judged by the next line.
  if (!measureIfWhole(outputPath)) await publishRecoverableCloudPartial(job, outputPath);
  const metadata = validateWaveFile(outputPath);
  const result = { ...recoveredResult(job, outputPath, metadata), recoveredArtifact: true };
  await ensureStableAudioArtifacts(outputPath, metadata, { result, shouldAbort });
  // Catches a cancellation that came after the last check during the artifacts. `endFailedRepair`
  // then finds the request, removes the files and answers `cancelled`.
  if (shouldAbort()) throw new WaveformPeakGenerationAbortedError();

  if (!(await finalizeAudioJob(engine, job, { outputPath, result, metadata }, ["running"]))) {
    throw new Error("Artifact repair lost ownership of its inference job");
  }
  await removePartial(job.tempOutputPath);
  const repaired = await getInferenceJob(job.id);
  if (repaired?.status !== "completed") {
    throw new Error("Artifact repair did not complete its inference job");
  }
  return repaired;
}

async function endFailedRepair(engine: Engine, job: InferenceJob, error: unknown) {
  const context = "Reading inference state after waveform artifact repair failure";
  const status = (await readFinalizationState(engine, job.id, context))?.status;
  // Someone else has already ended the job, or its state can't be read, so neither files nor
  // status are touched.
  if (!status || isTerminalInferenceStatus(status)) return status;

  // Either sign is enough, whether the cancellation has reached the store or only the engine's
  // memory.
  if (status === "cancelling" || engine.cancellationRequests.has(job.id)) {
    await removeJobFiles(job);
    await endAsCancelled(engine, job, "Persisting cancelled waveform artifact repair");
    return "cancelled";
  }
  const failure = awaitingRepair(errorMessage(error), error);
  await endAsFailed(engine, job, "Restoring failed waveform artifact repair", failure);
  return failure.status;
}

/** Lifts the pause that this very job has caused. */
async function verifyQueueAfterArtifactRepair(engine: Engine, jobId: string) {
  if (engine.dispatchPauseJobId !== jobId) return;
  try {
    await recoverInferenceQueue();
  } catch (error) {
    // Reported only, because the outcome of the repair stands whatever the queue does.
    reportDiagnosticError("Verifying inference queue after waveform artifact repair", error);
  }
}
