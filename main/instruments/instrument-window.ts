/*
 * Ties one instrument to its window and carries out a requested close, the recovery from a page
 * crash, and the clean-up after a window is lost. A close flushes the page, stops the sound and
 * then destroys the window; if a step fails, the window stays and the user is told. A crash skips
 * the flush, retries the stop and destroys the window whatever the outcome. `closing` and
 * `#flushing` let callers share work in flight, while `recovery` and `#isDestroyedByUs` tell the
 * "closed" handler that the sound is already being dealt with.
 */
import { setTimeout as delay } from "node:timers/promises";
import { type BrowserWindow, dialog, type MessageBoxOptions } from "#desktop";
import { instrumentCloseChannels } from "../../shared/bridge-channels";
import { INSTRUMENT_WINDOW_TITLES, type InstrumentId } from "../../shared/instruments";
import { reportDiagnosticError } from "../frame/diagnostics";
import { sendToWindow } from "../frame/send-to-window";
import { unregisterTrustedRenderer } from "../frame/trusted-renderers";
import { liveEngine } from "../inference/live/live-session";
import { clearInstrumentSelectionTokens } from "./audio-selections";
import { FlushTimeoutError, requestInstrumentRendererFlush } from "./instrument-flush";

const CRASH_MAX_ATTEMPTS = 3;
const CRASH_RETRY_DELAY_MS = 250;

export const WINDOW_COLLABORATORS = {
  closeAdmission: liveEngine.beginLiveInferenceClose,
  emergencyStop: liveEngine.emergencyStopLiveInferenceForInstrument,
  requestFlush: (id: InstrumentId, window: BrowserWindow) =>
    requestInstrumentRendererFlush(id, window),
  showBox: (window: BrowserWindow, box: MessageBoxOptions) => dialog.showMessageBox(window, box),
};

/** One instrument's window, and the ways in which it ends. Each of them ends its sound first. */
export class InstrumentWindow {
  readonly title: string;
  /** The safe close in flight. */
  closing: Promise<boolean> | undefined;
  /** From the page's crash on. Never rejects. */
  recovery: Promise<unknown> | undefined;
  /** The page has crashed, and its sound is not known to have stopped. */
  isUnavailable = false;
  #flushing: Promise<void> | undefined;
  #isDestroyedByUs = false;

  constructor(
    readonly id: InstrumentId,
    readonly window: BrowserWindow,
    private readonly services: typeof WINDOW_COLLABORATORS,
  ) {
    this.title = INSTRUMENT_WINDOW_TITLES[id];
    window.on("close", (event) => {
      // The native close is held back because flush and stop take time. The window goes later
      // through `destroy()`, which emits "closed" but not "close", so it does not come back here.
      event.preventDefault();
      void this.closeSafely();
    });
    window.webContents.on("render-process-gone", (_event, { reason, exitCode }) => {
      // `recovery` is never cleared, so one window object recovers at most once.
      if (window.isDestroyed() || this.recovery) return;
      reportDiagnosticError(
        `${this.title} renderer process exited`,
        new Error(`reason=${reason} exitCode=${exitCode}`),
      );
      this.isUnavailable = true;
      // The method runs at once up to its first await, so admission is already closed when this
      // handler returns.
      this.recovery = this.#recoverFromCrash().catch((error) =>
        reportDiagnosticError(`${this.title} renderer recovery failed`, error),
      );
    });
    window.on("closed", () => this.#silenceIfLost());
  }

  readonly flush = () => {
    // Callers that ask during a flush share it. It is cleared once settled, so the next call asks
    // the page anew.
    this.#flushing ??= this.services.requestFlush(this.id, this.window).finally(() => {
      this.#flushing = undefined;
    });
    return this.#flushing;
  };

  /** True when the window is gone, false when it stays. Never rejects. */
  closeSafely(): Promise<boolean> {
    if (this.window.isDestroyed()) return Promise.resolve(true);
    // Repeated close requests join the one in flight and so raise one box. Clearing it afterwards
    // allows another try when the window stayed.
    this.closing ??= this.#close({ withFlush: true }).finally(() => {
      this.closing = undefined;
    });
    return this.closing;
  }

  async #close({ withFlush }: { withFlush: boolean }): Promise<boolean> {
    const reopenAdmission = this.services.closeAdmission(this.id);
    try {
      // The flush comes first because it needs a live page. If it fails, the sound is not stopped
      // and the window is not destroyed.
      if (withFlush) await this.flush();
      await this.services.emergencyStop(this.id);
      clearInstrumentSelectionTokens(this.id);
      this.#destroy();
      reopenAdmission();
      return true;
    } catch (error) {
      // Admission opens again before the box is shown, so the instrument is not held shut while
      // the user decides.
      reopenAdmission();
      reportDiagnosticError(`Stopping ${this.title} before closing its window`, error);
      if (this.window.isDestroyed()) return false;
      const isForced = await this.#tellOfAbortedClose({
        offerForce: error instanceof FlushTimeoutError,
      });
      // The second round skips the flush but must still stop the sound. With no flush left to time
      // out, a failed stop there brings a box without "Force Close".
      return isForced && this.#close({ withFlush: false });
    }
  }

  /** Answers whether the user wants the window closed all the same. */
  async #tellOfAbortedClose({ offerForce }: { offerForce: boolean }) {
    const { title, window } = this;
    try {
      // A page that cannot be told is only logged; the user still gets the box.
      sendToWindow(window, instrumentCloseChannels(this.id).closeAborted);
    } catch (error) {
      reportDiagnosticError(`Notifying ${title} that close was aborted`, error);
    }
    try {
      const { response } = await this.services.showBox(window, {
        type: "error",
        title: `${title} is still stopping`,
        message: `Tolmira could not yet confirm that ${title} stopped.`,
        detail:
          "The instrument window will remain open so audio and note state stay under Tolmira's control. Try closing it again.",
        buttons: offerForce ? ["OK", "Force Close"] : ["OK"],
        defaultId: 0,
        cancelId: 0,
        noLink: true,
      });
      // Index 1 is "Force Close", which exists only when force is offered. Dismissing the box
      // gives `cancelId` 0.
      return response === 1;
    } catch (error) {
      reportDiagnosticError(`Showing the ${title} teardown alert`, error);
      return false;
    }
  }

  /** The window goes in any case. Nothing is admitted again unless the stop was confirmed. */
  async #recoverFromCrash() {
    const reopenAdmission = this.services.closeAdmission(this.id);
    clearInstrumentSelectionTokens(this.id);
    unregisterTrustedRenderer(this.window);
    const teardownConfirmed = await this.#stopWithRetries();
    // Comes after the attempts to stop but does not depend on their result, since the crashed page
    // is of no more use.
    this.#destroy();
    if (teardownConfirmed) {
      reopenAdmission();
      this.isUnavailable = false;
    } else {
      const reason = `Live helper teardown was unconfirmed after ${CRASH_MAX_ATTEMPTS} attempts`;
      reportDiagnosticError(
        `${this.title} renderer recovery remained fail-closed`,
        new Error(reason),
      );
    }
  }

  async #stopWithRetries() {
    for (let attempt = 1; attempt <= CRASH_MAX_ATTEMPTS; attempt++) {
      try {
        await this.services.emergencyStop(this.id);
        return true;
      } catch (error) {
        reportDiagnosticError(
          `Stopping ${this.title} after renderer failure (attempt ${attempt})`,
          error,
        );
        // Waits only between attempts: three failures mean two pauses, 500 ms in all besides the
        // stops themselves.
        if (attempt < CRASH_MAX_ATTEMPTS) await delay(CRASH_RETRY_DELAY_MS);
      }
    }
    return false;
  }

  #destroy() {
    // Set before `destroy()`, because the "closed" handler reads it and must not stop the sound a
    // second time.
    this.#isDestroyedByUs = true;
    if (!this.window.isDestroyed()) this.window.destroy();
  }

  /** A window can also vanish unasked, when its load fails or the system takes it. */
  #silenceIfLost() {
    if (this.#isDestroyedByUs || this.recovery) return;
    clearInstrumentSelectionTokens(this.id);
    // Nobody waits for this stop, so a failure is caught and logged here instead of becoming an
    // unhandled rejection.
    this.services
      .emergencyStop(this.id)
      .catch((error) =>
        reportDiagnosticError(`Stopping ${this.title} after its window was lost`, error),
      );
  }
}
