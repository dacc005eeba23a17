import type { InferenceExecutionBackend } from "../../../shared/inference";
import { cloudCredential, lyriaCredential } from "../cloud-generation";
import type { ActiveJob, Engine, NextStep } from "../engine";
import type { InferenceJob } from "../jobs/inference-job";
import { assertModelCanRun } from "../local-models";
import { breakOffLocalJob, executeLocalJob } from "./local-execution";

/** All that the engine asks of a backend. */
interface Executor {
  /** Refuses a model that can't run now. */
  assertReady(modelId: string): unknown;
  /** Takes a claimed job to its end. It fails only when its own handling of failures does. */
  execute(engine: Engine, job: InferenceJob, active: ActiveJob): Promise<NextStep>;
  /** When the user cancels a local job, or quits. The job's status has been written before. */
  breakOff(engine: Engine, active: ActiveJob): Promise<void>;
  /** Of a job that quitting has just ended or queued again: whether its files must stay. */
  mayStillArrive(job: InferenceJob): boolean;
  /** A request costs money. It can't be called back, and whatever came of it is kept. */
  isBilled: boolean;
}

const IN_THE_CLOUD = {
  breakOff: async (_engine, { abort }) => abort.abort(new Error("Application shutdown")),
  isBilled: true,
} satisfies Partial<Executor>;

const EXECUTORS: Record<InferenceExecutionBackend, Executor> = {
  local: {
    assertReady: assertModelCanRun,
    execute: executeLocalJob,
    breakOff: breakOffLocalJob,
    mayStillArrive: () => false,
    isBilled: false,
  },
  stability: {
    ...IN_THE_CLOUD,
    assertReady: cloudCredential,
    execute: async (...run) =>
      (await import("../cloud/stability-execution")).executeCloudInferenceJob(...run),
    mayStillArrive: ({ status }) => status !== "cancelled",
  },
  gemini: {
    ...IN_THE_CLOUD,
    assertReady: lyriaCredential,
    execute: async (...run) => (await import("../cloud/lyria-execution")).executeLyriaJob(...run),
    mayStillArrive: () => true,
  },
};

export function executorOf({ executionBackend }: Pick<InferenceJob, "executionBackend">) {
  return EXECUTORS[executionBackend];
}

export async function executeInferenceJob(engine: Engine, job: InferenceJob): Promise<NextStep> {
  const { id, executionBackend } = job;
  engine.activeJob = { id, executionBackend, abort: new AbortController() };
  try {
    return await executorOf(job).execute(engine, job, engine.activeJob);
  } finally {
    engine.activeJob = null;
    engine.cancellationRequests.delete(job.id);
  }
}
