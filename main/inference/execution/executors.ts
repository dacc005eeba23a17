import type { InferenceExecutionBackend } from "../../../shared/inference";
import type { Engine } from "../engine";
import type { InferenceJob } from "../jobs/inference-job";
import { executeLocalJob } from "./local-execution";
import { endAsFailed } from "./terminal-writes";

/** Whether the queue may claim the next job, or must wait until the sidecar is verified again. */
export type NextStep = "continue" | "pause";

/** Takes a claimed job to its end. It fails only when its own handling of failures does. */
type Executor = (engine: Engine, job: InferenceJob) => Promise<NextStep>;

const EXECUTORS: Partial<Record<InferenceExecutionBackend, Executor>> = {
  local: executeLocalJob,
};

export function hasExecutor(backend: InferenceExecutionBackend) {
  return backend in EXECUTORS;
}

export async function executeInferenceJob(engine: Engine, job: InferenceJob): Promise<NextStep> {
  engine.activeJobId = job.id;
  try {
    return await (EXECUTORS[job.executionBackend] ?? failWithoutExecutor)(engine, job);
  } finally {
    engine.activeJobId = null;
    engine.cancellationRequests.delete(job.id);
  }
}

/** Admission refuses such a job, but another version of the application may have queued it. */
async function failWithoutExecutor(engine: Engine, job: InferenceJob): Promise<NextStep> {
  await endAsFailed(engine, job, "Persisting failed inference job", {
    status: "failed",
    errorCode: `${job.executionBackend}_unavailable`,
    errorMessage: `No executor serves the backend ${job.executionBackend}`,
  });
  return "continue";
}
