import { app, dialog } from "#desktop";
import { applicationState, liveMainWindow } from "./frame/application-state";
import { reportDiagnosticError } from "./frame/diagnostics";
import { running } from "./running-services";
import { SafeQuitCoordinator, type SafeQuitPurpose } from "./safe-quit";
import { prepareShutdown, shutdownApplication } from "./shutdown";
import { startupLifecycle } from "./startup-lifecycle";
import { bringForward } from "./windows/application-windows";
import { requestMainRendererLeave } from "./windows/main-window-leave";

let quitAllowed = false;
let shutdownFailureReported = false;

/** Turns the platform's quit request into the question to the main page and the safe quit. */
export function interceptQuitRequests() {
  app.on("before-quit", (event) => {
    if (quitAllowed) return;
    event.preventDefault();
    requestRendererApprovedQuit().catch((error) =>
      reportDiagnosticError("Approving application quit", error),
    );
  });
  app.on("window-all-closed", () => {
    // A turn later, for a start that failed with its window must not pass for the user's quit.
    setImmediate(() => {
      if (process.platform !== "darwin" && !applicationState.applicationShuttingDown) app.quit();
    });
  });
}

/** Asks the main page. While it is being asked, or the application is ending, the answer is no. */
export async function requestQuitApproval(): Promise<boolean> {
  if (applicationState.applicationShuttingDown) return false;
  const window = liveMainWindow();
  if (applicationState.quitApprovalPending) {
    if (window) bringForward(window);
    return false;
  }
  applicationState.quitApprovalPending = true;
  try {
    const allowed = !window || (await requestMainRendererLeave(window, "quit"));
    return allowed && !applicationState.applicationShuttingDown;
  } finally {
    applicationState.quitApprovalPending = false;
  }
}

/** Quits without asking the page. */
export function requestSafeQuit(purpose: SafeQuitPurpose = "quit") {
  safeQuit.request(purpose);
}

async function requestRendererApprovedQuit() {
  if (await requestQuitApproval()) requestSafeQuit("quit");
}

const safeQuit = new SafeQuitCoordinator({
  prepare() {
    prepareShutdown();
    // Whoever opens the application while it ends wants it back.
    app.on("second-instance", () => app.relaunch());
  },

  async shutdown() {
    await startupLifecycle.settle();
    await shutdownApplication();
  },

  finish(purpose) {
    quitAllowed = true;
    if (purpose === "update" && running.appUpdater) running.appUpdater.finishInstall();
    else app.quit();
  },

  reportFailure(error) {
    reportDiagnosticError("Tolmira shutdown failed", error);
    if (shutdownFailureReported) return;
    shutdownFailureReported = true;
    // Not awaited: the attempts go on behind the box.
    showStillStoppingBox().catch((boxError) =>
      reportDiagnosticError("Showing shutdown safety alert", boxError),
    );
  },
});

async function showStillStoppingBox() {
  const title = "Tolmira is still stopping inference";
  await dialog.showMessageBox({
    type: "error",
    title,
    message: title,
    detail:
      "Tolmira could not yet confirm that its inference processes exited. The app will remain open and retry automatically.",
  });
}
