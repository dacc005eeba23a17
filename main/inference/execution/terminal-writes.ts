import { setTimeout as delay } from "node:timers/promises";
import { isTerminalInferenceStatus } from "../../../shared/inference";
import { reportDiagnosticError } from "../../frame/diagnostics";
import { storable } from "../../frame/storable-text";
import { removePartial } from "../artifacts/generated-artifacts";
import type { Engine } from "../engine";
import type { InferenceJob, JobResult } from "../jobs/inference-job";
import {
  CANCELLED,
  getInferenceJob,
  IN_FLIGHT,
  IN_FLIGHT_OR_CANCELLING,
  type InferenceJobPatch,
  updateInferenceJob,
} from "../jobs/job-store";

// How every executor ends a job: the write is repeated until it holds, and when somebody else has
// changed the job first, the store's word counts. `context` names the write in the log.

/** The job's end could not be written. It keeps its status, and the next start decides. */
export class DurableFinalizationError extends Error {
  override name = "DurableFinalizationError";
  readonly diagnosticId?: string;

  constructor(message: string, options?: ErrorOptions & { diagnosticId?: string }) {
    super(message, options);
    this.diagnosticId = options?.diagnosticId;
  }
}

/** The database refuses these very values, so that writing them again would be of no use. */
export class UnstorableResultError extends Error {
  override name = "UnstorableResultError";
  constructor(cause: unknown) {
    super("The result of the inference job could not be stored", { cause });
  }
}

export interface JobFailure {
  status: "failed" | "interrupted";
  errorCode: string;
  errorMessage: string;
  result?: JobResult;
}

export function endAsFailed(engine: Engine, job: InferenceJob, context: string, why: JobFailure) {
  return endJob(engine, job, context, { ...storable(why), onlyIfStatuses: IN_FLIGHT });
}

export function endAsCancelled(engine: Engine, job: InferenceJob, context: string) {
  return endJob(engine, job, context, { ...CANCELLED, onlyIfStatuses: IN_FLIGHT_OR_CANCELLING });
}

export async function endJob(
  engine: Engine,
  job: InferenceJob,
  context: string,
  patch: InferenceJobPatch,
) {
  const written = await persistTerminalState(engine, job.id, patch, context);
  if (!written) await settleLostTerminalTransition(engine, job);
}

/** For an executor whose guarded write found another status than it expected. */
export async function settleLostTerminalTransition(
  engine: Engine,
  job: InferenceJob,
  outputToRemove?: string,
) {
  const context = "Reading inference state after a concurrent transition";
  const status = (await readFinalizationState(engine, job.id, context))?.status;
  if (!status) {
    throw new DurableFinalizationError(`Inference job ${job.id} disappeared during finalization`);
  }
  if (status === "completed") return;

  await removePartial(outputToRemove);
  await removePartial(job.tempOutputPath);
  if (status === "cancelling") {
    const patch = { ...CANCELLED, onlyIfStatuses: [status] };
    await persistTerminalState(
      engine,
      job.id,
      patch,
      "Persisting concurrently cancelled inference job",
    );
  } else if (!isTerminalInferenceStatus(status)) {
    throw new DurableFinalizationError(
      `Inference job ${job.id} changed unexpectedly during finalization`,
      { cause: new Error(`Unexpected status ${status}`) },
    );
  }
}

export function readFinalizationState(engine: Engine, jobId: string, context: string) {
  return untilItSucceeds(engine, context, () => getInferenceJob(jobId));
}

/** Repeats a write or a read for as long as the application runs, and logs its first failure. */
export async function untilItSucceeds<T>(
  engine: Engine,
  context: string,
  operation: () => Promise<T>,
): Promise<T> {
  let diagnosticId: string | undefined;
  while (true) {
    try {
      return await operation();
    } catch (cause) {
      diagnosticId ??= reportDiagnosticError(context, cause);
      if (isRefusedData(cause)) throw new UnstorableResultError(cause);
      if (!engine.acceptingJobs) {
        throw new DurableFinalizationError(`${context} failed (diagnostic ${diagnosticId})`, {
          cause,
          diagnosticId,
        });
      }
      await delay(engine.timing.retryMs);
    }
  }
}

/** False when the patch's guard didn't match. */
export async function persistTerminalState(
  engine: Engine,
  jobId: string,
  patch: InferenceJobPatch,
  context: string,
) {
  const write = () => updateInferenceJob(jobId, { ...patch, finished: true });
  return (await untilItSucceeds(engine, context, write)) !== null;
}

/** SQLSTATE classes 22 and 23: a bad value, or a broken constraint. The query layer wraps them. */
function isRefusedData(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  return ("code" in error && /^2[23]/.test(String(error.code))) || isRefusedData(error.cause);
}
