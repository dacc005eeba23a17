import type { UpdateState } from "../../shared/updates";
import { notInThisVersion } from "../frame/not-in-this-version";

export interface UpdateController {
  snapshot(): UpdateState;
  /** Asks the main page, which polls the state, to show the updates dialog. */
  requestDialog(): void;
  /** For a new main window, which must not answer a request made to an earlier one. */
  resetDialogRequest(): void;
  /** Starts the periodic checks. */
  start(): void;
  check(): Promise<void>;
  /** Completes when a running download has settled. */
  stop(): Promise<void>;
  /** The last step of a safe quit that was begun for an update: installs and restarts. */
  finishInstall(): void;
}

export interface AppUpdaterOptions {
  version: string;
  /** Asks the main page whether it may be left. */
  requestRestart(): Promise<boolean>;
  /** Starts the safe quit that ends in `finishInstall`. */
  beginRestart(): void;
}

/** This version can't update itself: its updater is disabled for good. */
export function createAppUpdater({ version }: AppUpdaterOptions): UpdateController {
  let dialogRequest = 0;
  return {
    snapshot: () => ({
      status: "disabled",
      currentVersion: version,
      release: null,
      progress: null,
      error: null,
      checkedAt: null,
      dialogRequest,
    }),
    requestDialog() {
      dialogRequest += 1;
    },
    resetDialogRequest() {
      dialogRequest = 0;
    },
    start() {},
    check: () => Promise.reject(notInThisVersion("Updating")),
    async stop() {},
    finishInstall() {
      throw new Error("No update restart was approved.");
    },
  };
}
