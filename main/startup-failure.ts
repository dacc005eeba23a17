import { app, dialog } from "#desktop";
import { errorMessage } from "../shared/errors";
import { installDevelopmentTerminationHandlers } from "./development";
import { reportDiagnosticError } from "./frame/diagnostics";
import { shutdownUntilSafe } from "./shutdown";
import { StartupCancelledError, startupLifecycle } from "./startup-lifecycle";

/** Stops what was started, tells the user why, and ends the process with status 1. */
export async function abandonStartup(error: unknown, { interactive }: { interactive: boolean }) {
  const userIsQuitting = startupLifecycle.isShutdownRequested;
  if (userIsQuitting && error instanceof StartupCancelledError) return;

  console.error("Tolmira startup failed", error);
  await shutdownUntilSafe("Tolmira startup cleanup failed");
  if (interactive && !userIsQuitting) {
    // The safe quit would wait for this very start-up, and so for the box.
    app.on("before-quit", () => app.exit(1));
    if (!app.isPackaged) installDevelopmentTerminationHandlers(process, () => app.exit(1));
    await showFailureBox(error).catch((boxError) =>
      reportDiagnosticError("Showing the startup failure", boxError),
    );
  }
  app.exit(1);
}

async function showFailureBox(error: unknown) {
  const title = "Tolmira could not start";
  await dialog.showMessageBox({
    type: "error",
    title,
    message: title,
    detail: errorMessage(error),
    buttons: ["Quit"],
  });
}
