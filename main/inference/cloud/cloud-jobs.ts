import { reportDiagnosticError } from "../../frame/diagnostics";
import { storable } from "../../frame/storable-text";
import { isDiskFull } from "../../frame/storage-errors";
import { LibraryReadOnlyError, LibraryStorageUnavailableError } from "../../library/storage-root";
import { assertMcpGenerationAllowed } from "../../services/mcp-preferences";
import { createNotification } from "../../services/notifications";
import type { ActiveJob, Engine, NextStep } from "../engine";
import {
  DurableFinalizationError,
  type JobFailure,
  persistTerminalState,
} from "../execution/terminal-writes";
import type { InferenceJob } from "../jobs/inference-job";
import { IN_FLIGHT } from "../jobs/job-store";

// What the two cloud executors share. Only quitting ever reaches a cloud job that has been claimed.

/** The user may have withdrawn the permission while the job waited. */
export async function assertMayBeBilled({ submissionSource, modelId }: InferenceJob) {
  if (submissionSource === "mcp") await assertMcpGenerationAllowed(modelId, false);
}

/**
 * A job whose paid audio the library can't take goes on trying, and looks as if all were well. Give
 * the answer each of its failures: it tells the user, once, of one that only they can end, and with
 * it `untilWhen` the audio can be had.
 */
export function libraryTroubleAnnouncer(untilWhen: string) {
  let announced: string | undefined;
  return async (error: unknown) => {
    const trouble = describeLibraryTrouble(error);
    if (!trouble || trouble === announced) return;
    announced = trouble;
    const message = `${trouble} ${untilWhen}`;
    await createNotification({ level: "warning", title: "Generation paused", message }).catch(
      (failure: unknown) => reportDiagnosticError("Announcing a waiting cloud result", failure),
    );
  };
}

/** Ends the job as `settle` says, unless quitting has taken it over: its files then all stay. */
export async function endAfterFailure(
  engine: Engine,
  { id, abort }: ActiveJob,
  error: unknown,
  settle: () => Promise<JobFailure> | JobFailure,
): Promise<NextStep> {
  if (abort.signal.aborted || engine.cancellationRequests.has(id)) return "continue";
  if (error instanceof DurableFinalizationError) return "pause";

  const failure = storable(await settle());
  console.warn(`[inference] job ${id} ${failure.status}: ${failure.errorCode}`);
  const patch = { ...failure, onlyIfStatuses: IN_FLIGHT };
  await persistTerminalState(engine, id, patch, "Persisting terminal cloud job");
  return "continue";
}

/** A refusal is final. Of an unknown outcome only the user can decide whether to pay again. */
export function failureWithCode(errorCode: string, errorMessage: string): JobFailure {
  const isUnknown = errorCode.endsWith("_submission_ambiguous");
  return { status: isUnknown ? "interrupted" : "failed", errorCode, errorMessage };
}

function describeLibraryTrouble(error: unknown) {
  if (isDiskFull(error)) return "Free up space on the library volume.";
  if (error instanceof LibraryReadOnlyError) return error.message;
  return error instanceof LibraryStorageUnavailableError ? "Reconnect the library’s drive." : null;
}
