/*
 * Keeps one child process and the state that tells others whether it may be used. Starts, stops
 * and background teardowns run one at a time through a queue; a start launches the process, waits
 * for its handshake and a health answer, marks it ready and sets a periodic probe. Job and health
 * calls skip the queue and demand a ready runtime. Since the runtime can change during an await,
 * code that resumes often has to compare the one it holds with the current one.
 */
import { setTimeout as delay } from "node:timers/promises";
import { app } from "#desktop";
import { errorMessage } from "../../../shared/errors";
import type { SidecarState } from "../../../shared/inference";
import { oneAfterAnother } from "../../../shared/one-after-another";
import type { ChildExit } from "../../frame/child-processes";
import { StorageUnavailableError } from "../../storage/store-root";
import { LiveInferenceBusyError } from "../inference-errors";
import { isLiveInferenceReserved } from "../inference-lease";
import { planLaunch } from "./launch-plan";
import {
  SIDECAR_PROTOCOL_VERSION,
  type SidecarClient,
  type SidecarHandshake,
  type SidecarJobSubmission,
  type SidecarStatus,
} from "./protocol";
import type { RequestOptions } from "./request-json";
import { SidecarRuntime } from "./runtime";
import { keepWorkerPidFile, readWorkerPid } from "./worker-files";

/**
 * Times are in milliseconds, and startBackoffMs has one entry per attempt: here three, after waits
 * of 0, 500 and 2000. A silent sidecar is given up at its second missed probe, about 5000 + 2000
 * ms after the first was sent.
 */
const TIMING = {
  startupTimeoutMs: 30_000,
  startBackoffMs: [0, 500, 2000],
  handshakePauseMs: 200,
  handshakeTimeoutMs: 1000,
  healthIntervalMs: 5000,
  healthTimeoutMs: 2000,
  unloadMs: 5000,
  shutdownMs: 2000,
  exitGraceMs: 5000,
};
const CRASH_WINDOW_MS = 60_000;
const CRASH_LIMIT = 3;
const STARTUP_CANCELLED = "Sidecar startup cancelled";

/**
 * Starts the one sidecar, proves who it is, watches it and tears it down. It restarts nothing by
 * itself: after a crash it stays "failed" until somebody asks for a start.
 */
export class SidecarSupervisor implements SidecarClient {
  readonly #planLaunch: typeof planLaunch;
  readonly #timing: typeof TIMING;
  #state: SidecarState = "stopped";
  /** Stays until its termination has succeeded, so that every start and stop tries that again. */
  #runtime: SidecarRuntime | undefined;
  #handshake: SidecarHandshake | undefined;
  #lastError: string | null = null;
  #lastHealthAt: string | null = null;
  #crashTimes: number[] = [];
  #healthTimer: NodeJS.Timeout | undefined;
  /** Raised by every stop request: a start that was asked for before it gives up. */
  #stopEpoch = 0;
  #isQuitting = false;
  /** Whatever replaces or ends the runtime waits here for what came before it. */
  readonly #inTurn = oneAfterAnother();

  constructor({ plan = planLaunch, timing = {} as Partial<typeof TIMING> } = {}) {
    this.#planLaunch = plan;
    this.#timing = { ...TIMING, ...timing };
  }

  /** With `force`, a running sidecar is replaced and earlier crashes are forgotten. */
  readonly startSidecar = async ({ force = false } = {}) => {
    assertNoLiveSession();
    // Taken before queueing. If this reads 0 and a stop then raises the epoch to 1, the start
    // finds the mismatch at its turn and gives up; a start asked for after the stop reads 1 and
    // may run.
    const epoch = this.#stopEpoch;
    await this.#inTurn(() => this.#start(force, epoch));
  };

  readonly retrySidecar = () => {
    this.#crashTimes = [];
    return this.startSidecar({ force: true });
  };

  readonly stopSidecar = () => {
    // Raised before waiting, so that a start ahead in the queue gives up at its next checkpoint
    // and does not hold up the stop for the whole startup.
    this.#stopEpoch += 1;
    return this.#inTurn(() => this.#stop());
  };

  /** For quitting: no process is started any more. A ready one stays, for its job's sake. */
  readonly cancelSidecarStart = () => {
    this.#isQuitting = true;
  };

  readonly getSidecarStatus = (): SidecarStatus => ({
    state: this.#state,
    pid: this.#runtime?.pid ?? null,
    protocolVersion: this.#handshake?.protocolVersion ?? null,
    sidecarVersion: this.#handshake?.sidecarVersion ?? null,
    expectedProtocolVersion: SIDECAR_PROTOCOL_VERSION,
    expectedSidecarVersion: app.getVersion(),
    lastHealthAt: this.#lastHealthAt,
    lastError: this.#lastError,
  });

  readonly getVerifiedSidecarHealth = async (options?: { requireAccepting?: boolean }) => {
    const runtime = this.#readyRuntime();
    const health = await runtime.verifiedHealth(this.#timing.healthTimeoutMs, options);
    // The runtime may have been replaced while the answer was on its way, and an old process must
    // not vouch for a new one.
    if (!this.#isReady(runtime)) throw new Error("Sidecar changed during health validation");
    this.#lastHealthAt = new Date().toISOString();
    return health;
  };

  readonly submitSidecarJob = async (submission: SidecarJobSubmission) => {
    const runtime = this.#readyRuntime();
    const job = await this.#requestJob("/v1/jobs", { method: "POST", body: submission });
    // A worker that could not be ended later is better known now.
    if (runtime === this.#runtime) readWorkerPid(runtime);
    return job;
  };

  readonly getSidecarJob = (jobId: string) => this.#requestJob(jobPath(jobId));

  readonly cancelSidecarJob = (jobId: string) =>
    this.#requestJob(`${jobPath(jobId)}/cancel`, { method: "POST" });

  async #start(force: boolean, epoch: number) {
    assertNoLiveSession();
    // Only the epoch counts here: while quitting, a ready sidecar may still be verified, and the
    // checkpoints below forbid just replacing or launching one.
    if (epoch !== this.#stopEpoch) throw new Error(STARTUP_CANCELLED);
    const isCancelled = () => this.#isQuitting || epoch !== this.#stopEpoch;
    const checkpoint = () => {
      if (isCancelled()) throw new Error(STARTUP_CANCELLED);
    };

    if (force) this.#crashTimes = [];
    else if (this.#state === "ready") {
      try {
        return await this.#verifyRunning();
      } catch (error) {
        // Comes first, so a cancelled start records no crash and leaves the runtime as it is.
        checkpoint();
        this.#recordCrash(errorMessage(error));
      }
    }
    checkpoint();
    // If termination fails, this throws and nothing is launched beside a process that may still
    // live.
    await this.#discardRuntime();
    if (this.#recentCrashes().length >= CRASH_LIMIT) {
      throw new Error("Inference sidecar crash circuit is open; retry explicitly");
    }

    let lastFailure: unknown;
    for (const backoffMs of this.#timing.startBackoffMs) {
      if (backoffMs > 0) await delay(backoffMs);
      checkpoint();
      assertNoLiveSession();
      try {
        return await this.#attemptStart(checkpoint);
      } catch (error) {
        lastFailure = error;
        // Set here as well because a plan that throws leaves no runtime, and #discardRuntime then
        // returns without touching the state.
        this.#state = "failed";
        await this.#discardRuntime();
        if (isCancelled()) this.#state = "stopped";
        checkpoint();
        // The drive may be back at the next start, which crashes would keep from even trying.
        if (!(error instanceof StorageUnavailableError)) this.#recordCrash(errorMessage(error));
      }
    }
    throw lastFailure;
  }

  /** The queue asks before every job, so this is two small requests and no more. */
  async #verifyRunning() {
    const runtime = this.#readyRuntime();
    const { handshakeTimeoutMs } = this.#timing;
    // Both are asked at once, so a silent sidecar costs one timeout rather than two. Accepting a
    // job is not demanded, since a busy sidecar is sound.
    const [handshake] = await Promise.all([
      runtime.verifiedHandshake(handshakeTimeoutMs),
      runtime.verifiedHealth(handshakeTimeoutMs),
    ]);
    if (!this.#isReady(runtime)) throw new Error("Sidecar changed during handshake validation");
    this.#handshake = handshake;
  }

  async #attemptStart(checkpoint: () => void) {
    this.#state = "starting";
    const runtime = new SidecarRuntime(this.#planLaunch(), app.getVersion());
    // Stored before the first await, so that a failed attempt can be discarded and #onExit
    // recognises its own process.
    this.#runtime = runtime;
    void runtime.exited.then((exit) => this.#onExit(runtime, exit));

    const handshake = await this.#waitForHandshake(runtime, checkpoint);
    await runtime.verifiedHealth(this.#timing.handshakeTimeoutMs, { requireAccepting: true });
    assertStillStarting(runtime);
    this.#handshake = handshake;
    this.#state = "ready";
    this.#lastError = null;
    this.#lastHealthAt = new Date().toISOString();
    this.#watchHealth(runtime);
  }

  /** A sidecar that answers wrongly is asked again until the deadline, like one that is loading. */
  async #waitForHandshake(runtime: SidecarRuntime, checkpoint: () => void) {
    const { startupTimeoutMs, handshakeTimeoutMs, handshakePauseMs } = this.#timing;
    let lastFailure: unknown;
    // The deadline is looked at only between tries, so the last one may overrun it: begun at 29.9
    // s, it can still use its 1 s timeout.
    for (const deadline = Date.now() + startupTimeoutMs; Date.now() < deadline; ) {
      checkpoint();
      try {
        return await runtime.verifiedHandshake(handshakeTimeoutMs);
      } catch (error) {
        lastFailure = error;
      }
      // An exit cuts the pause short, and the check after it stands outside the try, so a dead
      // process ends the wait at once.
      await Promise.race([delay(handshakePauseMs), runtime.exited]);
      assertStillStarting(runtime);
    }
    throw new Error(`Inference sidecar did not become ready: ${errorMessage(lastFailure)}`);
  }

  #watchHealth(runtime: SidecarRuntime) {
    let failuresInARow = 0;
    const onSuccess = () => {
      failuresInARow = 0;
      this.#lastHealthAt = new Date().toISOString();
      keepWorkerPidFile(runtime.workerPidPath);
    };
    const onFailure = (error: unknown) =>
      this.#inBackground(async () => {
        // Judged at its turn in the queue, when a stop or restart ahead of it may have made this
        // runtime irrelevant.
        if (!this.#isReady(runtime)) return;
        this.#lastError = errorMessage(error);
        // Failure, success, failure leaves the count at 1 and the sidecar alive; two failures with
        // no success between them reach 2 and end it.
        if (++failuresInARow < 2) return;
        this.#recordCrash(`Sidecar health failed: ${errorMessage(error)}`);
        await this.#discardRuntime();
      });
    const { healthTimeoutMs, healthIntervalMs } = this.#timing;
    const probe = () => runtime.verifiedHealth(healthTimeoutMs).then(onSuccess, onFailure);
    // Without unref the timer alone would keep the host process alive.
    this.#healthTimer = setInterval(probe, healthIntervalMs).unref();
  }

  #onExit(runtime: SidecarRuntime, { code, signal, error }: ChildExit) {
    if (runtime !== this.#runtime) return;
    this.#handshake = undefined;
    clearInterval(this.#healthTimer);
    // The start attempt tells of a process that never ran.
    if (runtime.intentionalExit || error) return;
    const text = `Inference sidecar exited code=${code} signal=${signal}`;
    console.error(`[sidecar] ${text}`);
    this.#recordCrash(text);
    this.#state = "failed";
    // A worker may outlive its sidecar, so the runtime still needs its teardown, unless a
    // transition queued earlier has done that.
    this.#inBackground(async () => {
      if (runtime === this.#runtime) await this.#discardRuntime();
    });
  }

  async #stop() {
    clearInterval(this.#healthTimer);
    if (this.#runtime) {
      this.#state = "stopping";
      await this.#runtime.requestShutdown(this.#timing);
      // Passing "stopping" keeps a wanted stop from showing as failed. If termination throws, the
      // line that sets "stopped" is not reached.
      await this.#discardRuntime("stopping");
    }
    this.#state = "stopped";
  }

  async #discardRuntime(stateMeanwhile: SidecarState = "failed") {
    if (!this.#runtime) return;
    this.#state = stateMeanwhile;
    try {
      await this.#runtime.terminate(this.#timing.exitGraceMs);
      this.#runtime = undefined;
    } catch (error) {
      this.#state = "failed";
      this.#lastError = errorMessage(error);
      throw error;
    }
  }

  #recordCrash(text: string) {
    // Crashes older than the window drop out. With crashes at 0, 40 and 70 s two remain and starts
    // go on; another at 90 s makes three, and the circuit stays open until the one at 40 s expires
    // at 100 s.
    this.#crashTimes = [...this.#recentCrashes(), Date.now()];
    this.#lastError = text;
  }

  #recentCrashes() {
    return this.#crashTimes.filter((time) => Date.now() - time < CRASH_WINDOW_MS);
  }

  async #requestJob(path: string, options?: RequestOptions) {
    return this.#readyRuntime().requestJob(path, options);
  }

  #isReady(runtime: SidecarRuntime) {
    return runtime === this.#runtime && this.#state === "ready";
  }

  #readyRuntime() {
    if (this.#runtime && this.#state === "ready") return this.#runtime;
    throw new Error("Inference sidecar is not ready");
  }

  #inBackground(transition: () => Promise<void>) {
    // Nobody awaits a background transition, so its failure is logged here instead of becoming an
    // unhandled rejection.
    this.#inTurn(transition).catch((error) => console.error(`[sidecar] ${errorMessage(error)}`));
  }
}

export const sidecar = new SidecarSupervisor();

/**
 * The methods are arrow functions held by the instance, so they keep their this when taken out of
 * it.
 */
export const { startSidecar, retrySidecar, stopSidecar, cancelSidecarStart } = sidecar;
export const { getSidecarStatus, getVerifiedSidecarHealth } = sidecar;

function assertNoLiveSession() {
  if (isLiveInferenceReserved()) {
    throw new LiveInferenceBusyError("starting the finite inference service");
  }
}

function assertStillStarting({ exit }: SidecarRuntime) {
  // A spawn error is told first, as such a process never ran and its code and signal would explain
  // little.
  if (exit?.error) throw new Error(`Failed to spawn inference sidecar: ${exit.error.message}`);
  if (exit)
    throw new Error(`Sidecar exited during startup code=${exit.code} signal=${exit.signal}`);
}

function jobPath(jobId: string) {
  return `/v1/jobs/${encodeURIComponent(jobId)}`;
}
