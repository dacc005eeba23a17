import { isTerminalInferenceStatus } from "../../shared/inference";
import { type Engine, reconcileProjectInferenceJob } from "./engine";
import { executorOf } from "./execution/executors";
import { schedulePump, startedEngine } from "./generate-service";
import { CloudJobNotCancellableError, ProjectOwnedJobError } from "./inference-errors";
import type { InferenceJob } from "./jobs/inference-job";
import {
  cancelQueuedInferenceJob,
  getInferenceJob,
  markInferenceJobCancelling,
  requireInferenceJob,
} from "./jobs/job-store";
import { canCancelJob } from "./jobs/public-job";

/** A waiting job ends at once. A running one reads `cancelling` until its executor has ended it. */
export async function cancelInferenceJob(
  id: string,
  { allowProjectWorkflow = false } = {},
): Promise<InferenceJob> {
  const job = await requireInferenceJob(id);
  if (job.variationId && !allowProjectWorkflow) throw new ProjectOwnedJobError("cancel");
  if (isTerminalInferenceStatus(job.status)) return job;
  if (!canCancelJob(job)) throw new CloudJobNotCancellableError();

  const engine = startedEngine();
  const changed = (await cancelWaiting(engine, job)) ?? (await cancelRunning(engine, job));
  if (changed) return (await getInferenceJob(job.id)) ?? changed;

  const current = await requireInferenceJob(job.id);
  if (!executorOf(job).isBilled || isTerminalInferenceStatus(current.status)) return current;
  throw new CloudJobNotCancellableError();
}

async function cancelWaiting(engine: Engine, job: InferenceJob) {
  const cancelled = await cancelQueuedInferenceJob(job.id);
  if (cancelled) {
    await reconcileProjectInferenceJob(engine, cancelled);
    schedulePump();
  }
  return cancelled;
}

async function cancelRunning(engine: Engine, job: InferenceJob) {
  const { id } = job;
  const cancelling = executorOf(job).isBilled ? null : await markInferenceJobCancelling(id);
  if (!cancelling) return null;
  engine.cancellationRequests.add(id);
  if (engine.activeJob?.id === id) await executorOf(job).breakOff(engine, engine.activeJob);
  return cancelling;
}
