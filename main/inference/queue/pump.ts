import { reportDiagnosticError } from "../../frame/diagnostics";
import { ServiceError } from "../../frame/service-error";
import { isLibraryAvailable } from "../../library/library-availability";
import { createNotification } from "../../services/notifications";
import { type Engine, reconcileAllWorkflows, reconcileProjectInferenceJob } from "../engine";
import { executeInferenceJob } from "../execution/executors";
import { claimNextInferenceJob, hasAnyNonterminalInferenceJob } from "../jobs/job-store";
import { ensureLibraryIsWritable } from "../library-gate";
import { criticalFreeBytes } from "./free-space";

const LOW_DISK_NOTICE =
  "Free up space on the library volume; queued generations resume on their own.";

const SIDECAR_NOTICE =
  "The local inference service is unavailable. Open Recent generations to try again.";

/** The one place where jobs are claimed and executed, one at a time. It runs only while there is work. */
export class Pump {
  readonly #engine: Engine;
  readonly #recover: () => Promise<unknown>;
  #task: Promise<void> | null = null;
  #anotherPassIsDue = false;
  #retryTimer: NodeJS.Timeout | undefined;
  #holdTimer: NodeJS.Timeout | undefined;
  /** What the user has been told about the present hold. */
  #holdNotice: string | null = null;

  /** `recover` starts the sidecar and lifts a pause. */
  constructor(engine: Engine, recover: () => Promise<unknown>) {
    this.#engine = engine;
    this.#recover = recover;
  }

  schedule() {
    if (!this.#mayDispatch) return;
    this.#anotherPassIsDue = true;
    this.#task ??= this.#run().finally(() => {
      this.#task = null;
      if (this.#anotherPassIsDue && !this.#retryTimer) this.schedule();
    });
  }

  /** Call once the engine no longer accepts jobs, so that nothing sets a timer again. */
  clearTimers() {
    clearTimeout(this.#retryTimer);
    clearTimeout(this.#holdTimer);
  }

  /** Settles when the present pass has ended. Never rejects. */
  async idle() {
    await this.#task;
  }

  get #mayDispatch() {
    return this.#engine.acceptingJobs && !this.#engine.dispatchPaused;
  }

  async #run() {
    try {
      while (this.#anotherPassIsDue && this.#mayDispatch) {
        this.#anotherPassIsDue = false;
        await this.#drainQueue();
      }
    } catch (error) {
      reportDiagnosticError("Inference queue pump failed", error);
      this.#retryTimer ??= this.#scheduleAfter(this.#engine.timing.retryMs, () => {
        this.#retryTimer = undefined;
      });
    }
  }

  async #drainQueue() {
    const engine = this.#engine;
    while (this.#mayDispatch) {
      const holdNotice = await this.#prepareClaim();
      if (holdNotice) return this.#hold(holdNotice);
      this.#holdNotice = null;

      const job = this.#mayDispatch ? await claimNextInferenceJob() : null;
      if (!job) return;
      const next = await executeInferenceJob(engine, job);
      const pauses =
        next === "pause" && engine.acceptingJobs && engine.restartedUnderJobId !== job.id;
      engine.restartedUnderJobId = null;
      if (pauses) {
        engine.dispatchPaused = true;
        engine.dispatchPauseJobId = job.id;
      }
      await reconcileProjectInferenceJob(engine, job);
      if (pauses && (await hasAnyNonterminalInferenceJob())) await this.#recoverOnce();
    }
  }

  /** Nobody may be looking, and the jobs behind a pause would wait for ever. */
  async #recoverOnce() {
    try {
      await this.#recover();
    } catch (error) {
      if (!this.#engine.acceptingJobs) return;
      reportDiagnosticError("Resuming the paused inference queue", error);
      // The sidecar's own reasons name paths and processes.
      const message = error instanceof ServiceError ? error.message : SIDECAR_NOTICE;
      await createNotification({ level: "warning", title: "Generation paused", message });
    }
  }

  /** Answers why the library can't take audio now, or null when it can. */
  async #prepareClaim() {
    try {
      await ensureLibraryIsWritable();
      await reconcileAllWorkflows(this.#engine);
      return criticalFreeBytes(this.#engine, "dispatching") === null ? null : LOW_DISK_NOTICE;
    } catch (error) {
      if (!(error instanceof ServiceError && error.code === "storage_unavailable")) throw error;
      // Asking starts the watch that tells us of the drive's return.
      isLibraryAvailable();
      return error.message;
    }
  }

  /** Unlike a pause, a hold ends by itself. */
  async #hold(message: string) {
    if (!(await hasAnyNonterminalInferenceJob())) return;
    this.#holdTimer ??= this.#scheduleAfter(this.#engine.timing.holdRetryMs, () => {
      this.#holdTimer = undefined;
    });
    if (this.#holdNotice === message) return;
    console.warn(`[inference] the queue is on hold: ${message}`);
    try {
      await createNotification({ level: "warning", title: "Generation paused", message });
      this.#holdNotice = message;
    } catch (error) {
      reportDiagnosticError("Creating the low-disk dispatch notification", error);
    }
  }

  #scheduleAfter(delayMs: number, forgetTimer: () => void) {
    if (!this.#engine.acceptingJobs) return undefined;
    return setTimeout(() => {
      forgetTimer();
      this.schedule();
    }, delayMs).unref();
  }
}
