import { assertMcpGenerationAllowed } from "../../services/mcp-preferences";
import type { ActiveJob, Engine } from "../engine";
import type { NextStep } from "../execution/executors";
import { storable } from "../execution/storable-text";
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
