import type { DiskSpaceStatus } from "../../shared/disk-space";
import { generatedAudioDiskSpace } from "../library/disk-space";
import type { InferenceJob } from "./jobs/inference-job";
import type { RegisteredKind } from "./registered-kind";
import type { SidecarClient } from "./sidecar/protocol";
import { sidecar as supervisedSidecar } from "./sidecar/supervisor";

export const DEFAULT_TIMING = {
  pollIntervalMs: 250,
  progressIntervalMs: 500,
  /** Before a failed pass of the queue, or a failed write of a job's end, is tried again. */
  retryMs: 1000,
  holdRetryMs: 30_000,
  /** How long the sidecar may take to end a job whose cancellation it has confirmed. */
  cancellationLimitMs: 15_000,
  shutdownWaitMs: 8000,
  /** At quit, for a billed request that is on its way. */
  submissionGraceMs: 5000,
  stabilityPollIntervalMs: 10_000,
  /** How long Stability keeps a result, from the moment that it accepts the request. */
  stabilityResultLifetimeMs: 24 * 60 * 60 * 1000,
};

export interface EngineOptions {
  /** In the order in which they are reconciled. */
  kinds: readonly RegisteredKind[];
  sidecar?: SidecarClient;
  diskSpace?: () => Pick<DiskSpaceStatus, "tier" | "freeBytes">;
  timing?: Partial<typeof DEFAULT_TIMING>;
}

/**
 * What queue, executors and publishing share: their collaborators, and the little that is known
 * only in memory. The truth about a job is its row.
 */
export interface Engine extends Required<Omit<EngineOptions, "timing">> {
  timing: typeof DEFAULT_TIMING;
  /** From the end of start-up until quitting begins. */
  acceptingJobs: boolean;
  /** Nothing is claimed until the sidecar has been verified again. */
  dispatchPaused: boolean;
  dispatchPauseJobId: string | null;
  activeJob: ActiveJob | null;
  /** The job under which we replaced the sidecar. Its end says nothing about the new one. */
  restartedUnderJobId: string | null;
  /** The only way in which anybody reaches a job that is being executed or repaired. */
  cancellationRequests: Set<string>;
}

/** The job that is being executed. */
export interface ActiveJob extends Pick<InferenceJob, "id" | "executionBackend"> {
  /** Quitting breaks off a cloud job with it. */
  abort: AbortController;
  /** Settles once a billed request has been saved with the job, or has failed. */
  submission?: Promise<unknown>;
}

/** Whether the queue may claim the next job, or must wait until the sidecar is verified again. */
export type NextStep = "continue" | "pause";

export function createEngine({
  kinds,
  sidecar = supervisedSidecar,
  diskSpace = generatedAudioDiskSpace,
  timing,
}: EngineOptions): Engine {
  return {
    kinds,
    sidecar,
    diskSpace,
    timing: { ...DEFAULT_TIMING, ...timing },
    acceptingJobs: false,
    dispatchPaused: false,
    dispatchPauseJobId: null,
    activeJob: null,
    restartedUnderJobId: null,
    cancellationRequests: new Set(),
  };
}

/** Null for a standalone job. */
export function owningKind(engine: Engine, { projectKind }: InferenceJob): RegisteredKind | null {
  if (projectKind === null) return null;
  const owner = engine.kinds.find(({ kind }) => kind === projectKind);
  if (!owner) throw new Error(`Unsupported generated-audio owner: ${projectKind}`);
  return owner;
}

/** Where the sound that a job follows lies now; null without one. Refuses when it is gone. */
export async function requireAudioInputPath(engine: Engine, job: InferenceJob) {
  const id = job.kind === "stable-audio" ? job.request.audioInputId : null;
  if (id === null) return null;
  const inputs = owningKind(engine, job)?.audioInputs;
  if (!inputs) throw new Error("Only a song can follow an audio input");
  return inputs.requirePath(id);
}

export async function reconcileProjectInferenceJob(engine: Engine, job: InferenceJob) {
  await owningKind(engine, job)?.reconcileJob(job.id);
}

export async function reconcileAllWorkflows(engine: Engine) {
  for (const kind of engine.kinds) await kind.reconcileAll();
}
