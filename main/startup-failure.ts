import { app, dialog } from "#desktop";
import { errorMessage, isFailedQuery } from "../shared/errors";
import type { AutomatedRun } from "./automated-run";
import { databaseFolder } from "./db/database";
import { installDevelopmentTerminationHandlers } from "./development";
import { reportDiagnosticError } from "./frame/diagnostics";
import { hasErrorCode } from "./frame/error-codes";
import { isDiskFull } from "./frame/storage-errors";
import { shutdownUntilSafe } from "./shutdown";
import { StartupCancelledError, startupLifecycle } from "./startup-lifecycle";

export interface LaunchManner {
  /** False when a harness or an MCP helper launched the application: nobody may be at the screen. */
  interactive: boolean;
  automatedRun?: AutomatedRun;
}

/** Stops what was started, tells the user why, and ends the process with status 1. */
export async function abandonStartup(error: unknown, { interactive, automatedRun }: LaunchManner) {
  const userIsQuitting = startupLifecycle.isShutdownRequested;
  // A self-test that was called off has proved nothing, and must not end with status 0.
  if (userIsQuitting && error instanceof StartupCancelledError && !automatedRun) return;

  console.error("Tolmira startup failed", error);
  await shutdownUntilSafe("Tolmira startup cleanup failed");
  if (automatedRun) return automatedRun.fail(error);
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

/** What the database and the file system say names no place that the user would know. */
function describeFailure(error: unknown) {
  const reason = errorMessage(error);
  if (!(error instanceof Error)) return reason;
  if (isDiskFull(error)) return "The disk is full. Free some space, then start Tolmira again.";
  if (isFailedQuery(error) || "severity" in error) {
    const query = "query" in error ? String(error.query) : "";
    const table = /\b(?:from|update|into) "?(\w+)/i.exec(query)?.[1];
    const what = table ? `The table ${table} of the database` : "The database";
    return `${what} in ${databaseFolder()} can’t be used: ${reason}`;
  }
  const { path, syscall } = error as NodeJS.ErrnoException;
  // "ENOENT" is what a recursive `mkdir` says of a disk that is read-only.
  const codes = ["EACCES", "EPERM", "EROFS", ...(syscall === "mkdir" ? ["ENOENT"] : [])];
  if (path && hasErrorCode(error, ...codes)) {
    return `Tolmira can’t write to ${path}. Check that it belongs to you and that its disk isn’t read-only, then start again.`;
  }
  if (hasErrorCode(error, "EEXIST", "ENOTDIR") && syscall === "mkdir") {
    return `A file lies where Tolmira needs its folder ${path}. Move the file away and start again.`;
  }
  return reason;
}

async function showFailureBox(error: unknown) {
  const title = "Tolmira could not start";
  await dialog.showMessageBox({
    type: "error",
    title,
    message: title,
    detail: describeFailure(error),
    buttons: ["Quit"],
  });
}
