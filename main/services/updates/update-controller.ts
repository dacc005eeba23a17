import { clamp } from "../../../shared/clamp";
import {
  type UpdateRelease,
  type UpdateState,
  updateCanCheck,
  updateCanDownload,
} from "../../../shared/updates";
import { ServiceError } from "../../frame/service-error";

export interface UpdateDriver {
  /** Null when this version is the newest. */
  check(): Promise<UpdateRelease | null>;
  /** Completes once the archive is downloaded and verified. */
  download(signal: AbortSignal, progress: (percent: number) => void): Promise<void>;
  /** Replaces the application and starts it again. */
  install(): Promise<void>;
}

export interface UpdateControllerOptions {
  version: string;
  /** Null where updates are not supported. */
  driver: UpdateDriver | null;
  /** They would be, if this build had a feed. */
  noFeed?: boolean;
  /** Asks the main page whether it may be left. */
  requestRestart(): Promise<boolean>;
  /** Starts the safe quit that ends in `finishInstall`. */
  beginRestart(): void;
  reportError(error: unknown): void;
  /** Tells the user that installing failed, then relaunches or quits. */
  recoverInstall(): void;
}

export class UpdateActionError extends ServiceError {
  override name = "UpdateActionError";
  constructor(message: string) {
    super(409, message, "update_conflict");
  }
}

const FIRST_CHECK_MS = 30_000;
const CHECK_PERIOD_MS = 4 * 60 * 60 * 1000;

/** The one place that checks for, downloads and installs an update. Only checks happen by themselves. */
export class UpdateController {
  readonly #state: UpdateState;
  #timers: NodeJS.Timeout[] = [];
  #download: { abort: AbortController; settled: Promise<void> } | undefined;
  #stopped = false;
  #restartApproved = false;
  #installationStarted = false;

  constructor(private readonly options: UpdateControllerOptions) {
    this.#state = {
      status: options.driver ? "idle" : "disabled",
      currentVersion: options.version,
      release: null,
      progress: null,
      error: null,
      checkedAt: null,
      dialogRequest: 0,
      ...(options.noFeed && { noFeed: true }),
    };
  }

  snapshot(): UpdateState {
    return structuredClone(this.#state);
  }

  /** Asks the main page, which polls the state, to show the updates dialog. */
  requestDialog() {
    this.#state.dialogRequest += 1;
  }

  /** For a new main window, which must not answer a request made to an earlier one. */
  resetDialogRequest() {
    this.#state.dialogRequest = 0;
  }

  start() {
    if (!this.options.driver || this.#stopped || this.#timers.length > 0) return;
    const tick = () => {
      if (updateCanCheck(this.#state)) void this.check();
    };
    this.#timers = [
      setTimeout(tick, FIRST_CHECK_MS).unref(),
      setInterval(tick, CHECK_PERIOD_MS).unref(),
    ];
  }

  /** Completes when the check has ended. Its outcome is in the state. */
  async check() {
    const driver = this.#activeDriver();
    if (!updateCanCheck(this.#state))
      throw new UpdateActionError("An update operation is already in progress.");
    this.#record({ status: "checking", release: null, error: null, progress: null });
    try {
      const release = await driver.check();
      this.#record({
        status: release ? "available" : "current",
        release,
        checkedAt: new Date().toISOString(),
      });
    } catch (error) {
      this.options.reportError(error);
      this.#record({
        status: "error",
        error: "Could not check for updates. Check your connection and try again.",
      });
    }
  }

  download() {
    const driver = this.#activeDriver();
    if (!updateCanDownload(this.#state) || this.#download) {
      throw new UpdateActionError("Check for an available update before downloading.");
    }
    const abort = new AbortController();
    this.#record({ status: "downloading", progress: 0, error: null });
    const settled = Promise.resolve().then(() => this.#runDownload(driver, abort.signal));
    this.#download = { abort, settled };
  }

  /** The status changes once the download has settled. */
  cancel() {
    this.#activeDriver();
    if (!this.#download) throw new UpdateActionError("No update download is running.");
    this.#download.abort.abort();
  }

  reserveInstall() {
    this.#activeDriver();
    if (this.#state.status !== "downloaded")
      throw new UpdateActionError("Download and verify the update before restarting.");
    this.#record({ status: "installing", error: null });
  }

  cancelInstallReservation() {
    if (this.#isReserved()) this.#record({ status: "downloaded" });
  }

  async approveInstall() {
    if (!this.#isReserved()) return;
    try {
      if (!(await this.options.requestRestart())) return this.cancelInstallReservation();
      if (!this.#isReserved()) return;
      this.#restartApproved = true;
      this.options.beginRestart();
    } catch (error) {
      this.options.reportError(error);
      this.cancelInstallReservation();
      this.#state.error = "Tolmira could not prepare to restart. Try again.";
    }
  }

  /** The last step of a safe quit that was begun for an update. */
  finishInstall() {
    const { driver } = this.options;
    const isDue = this.#stopped && this.#restartApproved && this.#state.status === "installing";
    if (!driver || !isDue || this.#installationStarted)
      throw new UpdateActionError("No update restart was approved.");
    this.#installationStarted = true;
    driver.install().catch((error) => this.#installFailed(error));
  }

  /** Completes when a running download has settled. */
  async stop() {
    this.#stopped = true;
    for (const timer of this.#timers) clearTimeout(timer);
    this.#download?.abort.abort();
    await this.#download?.settled;
  }

  async #runDownload(driver: UpdateDriver, signal: AbortSignal) {
    try {
      await driver.download(signal, (percent) => {
        if (!signal.aborted && Number.isFinite(percent))
          this.#record({ progress: clamp(percent, 0, 100) });
      });
      this.#record({ status: signal.aborted ? "available" : "downloaded" });
    } catch (error) {
      if (signal.aborted) return this.#record({ status: "available" });
      this.options.reportError(error);
      this.#record({
        status: "error",
        error: "The update could not be downloaded or verified. Try downloading it again.",
      });
    } finally {
      this.#record({ progress: null });
      this.#download = undefined;
    }
  }

  #installFailed(error: unknown) {
    this.options.reportError(error);
    this.#installationStarted = false;
    Object.assign(this.#state, { status: "error", error: "The update could not be installed." });
    this.options.recoverInstall();
  }

  #activeDriver() {
    if (this.#stopped) throw new UpdateActionError("Tolmira is shutting down.");
    if (!this.options.driver)
      throw new UpdateActionError("Updates are available in the installed Apple Silicon app.");
    return this.options.driver;
  }

  #isReserved() {
    return !this.#stopped && this.#state.status === "installing";
  }

  /** Work that ends after `stop` leaves no trace. */
  #record(change: Partial<UpdateState>) {
    if (!this.#stopped) Object.assign(this.#state, change);
  }
}
