import type { InferenceQueueStatus, SidecarHealth } from "../../shared/inference";
import { Lifetime } from "../frame/lifetime";
import { withTimeLimit } from "../frame/waiting";
import { isLibraryAvailable, onLibraryAvailable } from "../library/library-availability";
import { removeJobFiles } from "./artifacts/generated-artifacts";
import { reconcileGeneratedAudioDeletionTombstones } from "./artifacts/tombstones";
import { createEngine, type Engine, type EngineOptions } from "./engine";
import { executorOf } from "./execution/executors";
import { InferenceServiceUnavailableError, LiveInferenceBusyError } from "./inference-errors";
import { isLiveInferenceReserved } from "./inference-lease";
import { cancelJobsForShutdown, recoverInterruptedJobs } from "./jobs/status-repair";
import {
  deferLibraryRecovery,
  dropDeferredLibraryRecovery,
  ensureLibraryIsReady,
} from "./library-gate";
import { Pump } from "./queue/pump";
import { recoverAudioOfLastRun } from "./recovery/restart-recovery";

interface Service {
  engine: Engine;
  pump: Pump;
  lifetime: Lifetime;
  forcedRecovery?: Promise<SidecarHealth>;
  /** Requests that are starting or verifying the sidecar, which must not be replaced under them. */
  checks: Set<Promise<unknown>>;
}

let service: Service | null = null;

/**
 * Settles what the last run left behind and opens the queue. Needs no sidecar. With the library's
 * drive away the queue opens on hold, and the files are settled when it is back.
 */
export async function initInferenceService(options: EngineOptions) {
  const engine = createEngine(options);
  if (isLibraryAvailable()) {
    await settleLeftoverFiles(engine);
    await recoverAudioOfLastRun(engine, await recoverInterruptedJobs());
  } else {
    console.warn("[inference] The library can't be reached: recovery postponed.");
    const repairedJobs = await recoverInterruptedJobs();
    deferLibraryRecovery(async () => {
      await settleLeftoverFiles(engine);
      await recoverAudioOfLastRun(engine, repairedJobs);
    });
  }

  const pump = new Pump(engine, recoverInferenceQueue);
  service = { engine, pump, lifetime: new Lifetime(), checks: new Set() };
  service.lifetime.add(onLibraryAvailable(schedulePump));
  engine.acceptingJobs = true;
  schedulePump();
}

/** Closes the door: nothing more is admitted or claimed. The running job goes on. */
export function beginInferenceShutdown() {
  if (!service) return;
  service.engine.acceptingJobs = false;
  service.engine.dispatchPaused = true;
  service.engine.dispatchPauseJobId = null;
  service.pump.clearTimers();
}

/** Cancels all unfinished work and waits for the running job. May be repeated after a failure. */
export async function shutdownInferenceService() {
  if (!service) return;
  const { engine, pump, lifetime } = service;
  beginInferenceShutdown();
  await lifetime.end();
  await dropDeferredLibraryRecovery();
  await awaitSubmission(engine);

  const endedJobs = await cancelJobsForShutdown();
  const lostJobs = endedJobs.filter((job) => !executorOf(job).mayStillArrive(job));
  const { activeJob } = engine;
  for (const job of lostJobs) engine.cancellationRequests.add(job.id);
  if (activeJob) engine.cancellationRequests.add(activeJob.id);
  for (const job of lostJobs) await removeJobFiles(job);

  // Not under the dispatcher's time limit, which the end of a frozen sidecar would outlast.
  if (engine.activeJob) await executorOf(engine.activeJob).breakOff(engine, engine.activeJob);
  await withTimeLimit(
    pump.idle(),
    engine.timing.shutdownWaitMs,
    "Inference dispatcher did not stop before shutdown timeout",
  );
}

/** Asks for a pass over the queue, and doesn't wait for it. */
export function schedulePump() {
  service?.pump.schedule();
}

/** Settles as soon as the library's drive can be reached. The sidecar can't start without it. */
export function whenLibraryIsReady(): Promise<void> {
  if (isLibraryAvailable()) return Promise.resolve();
  return new Promise((resolve) => openService().lifetime.add(onLibraryAvailable(resolve)));
}

export function getInferenceQueueStatus(): InferenceQueueStatus {
  return {
    acceptingJobs: service?.engine.acceptingJobs ?? false,
    dispatchPaused: service?.engine.dispatchPaused ?? false,
    activeJobId: service?.engine.activeJob?.id ?? null,
  };
}

/** Starts the sidecar, verifies it and lifts a pause. `force` replaces a running sidecar. */
export async function recoverInferenceQueue({ force = false } = {}): Promise<SidecarHealth> {
  const open = openService();
  const { sidecar } = open.engine;
  if (!force) return checkSidecar(() => resumeAfter(() => sidecar.startSidecar()));
  // Shared, or a second request would replace the sidecar under the job that the first released.
  open.forcedRecovery ??= resumeAfter(() => replaceSidecar(open)).finally(() => {
    open.forcedRecovery = undefined;
  });
  return open.forcedRecovery;
}

/** Starts the sidecar if it is stopped. This is also how a paused queue comes back. */
export async function verifyInferenceService(): Promise<SidecarHealth> {
  const { sidecar, dispatchPaused } = openEngine();
  if (dispatchPaused) return recoverInferenceQueue();
  return checkSidecar(async () => {
    await assertSidecarMayStart();
    await sidecar.startSidecar();
    return sidecar.getVerifiedSidecarHealth();
  });
}

/** For whatever adds work. Refuses before start-up has ended and once quitting has begun. */
export function openEngine(): Engine {
  return openService().engine;
}

/** For whatever looks at work or ends it, which is allowed while quitting too. */
export function startedEngine(): Engine {
  return (service ?? openService()).engine;
}

async function settleLeftoverFiles({ kinds }: Engine) {
  await reconcileGeneratedAudioDeletionTombstones();
  for (const kind of kinds) await kind.audioInputs?.recover();
}

function openService() {
  if (service?.engine.acceptingJobs) return service;
  throw new InferenceServiceUnavailableError("Inference service is shutting down");
}

/** A forced recovery that is under way answers for the check. */
async function checkSidecar(check: () => Promise<SidecarHealth>) {
  const { forcedRecovery, checks } = openService();
  if (forcedRecovery) return forcedRecovery;
  const health = check();
  checks.add(health);
  return health.finally(() => checks.delete(health));
}

/** A sidecar that is only just starting is as good as a new one. */
async function replaceSidecar({ engine, checks }: Service) {
  const { sidecar } = engine;
  const { state } = sidecar.getSidecarStatus();
  const isStarting = state === "starting" || (state !== "ready" && checks.size > 0);
  await Promise.allSettled(state === "starting" ? [...checks, sidecar.startSidecar()] : checks);
  if (isStarting && sidecar.getSidecarStatus().state === "ready") return;
  engine.restartedUnderJobId = engine.activeJob?.id ?? null;
  await sidecar.retrySidecar();
}

async function resumeAfter(startSidecar: () => Promise<void>) {
  await assertSidecarMayStart();
  await startSidecar();
  const health = await openEngine().sidecar.getVerifiedSidecarHealth({ requireAccepting: true });
  const engine = openEngine();
  engine.dispatchPaused = false;
  engine.dispatchPauseJobId = null;
  schedulePump();
  return health;
}

async function assertSidecarMayStart() {
  if (isLiveInferenceReserved()) {
    throw new LiveInferenceBusyError("starting the finite inference service");
  }
  // The queue must not resume without the library.
  await ensureLibraryIsReady();
}

/** A request that is saved in time is taken up at the next start. Its executor hears of failures. */
async function awaitSubmission({ activeJob, timing }: Engine) {
  if (!activeJob?.submission) return;
  await withTimeLimit(activeJob.submission, timing.submissionGraceMs, "Too late").catch(() => {});
}
