/*
 * Shows the release notes of the running version in a native message box. The text is read from a
 * file named after the version, and a failed read changes the box to a warning instead of failing
 * the caller. Building the box is separate from showing it, so its content can be checked without
 * a dialog.
 */
import { readFile } from "node:fs/promises";
import { app, BrowserWindow, dialog, type MessageBoxOptions } from "#desktop";
import { resourcePath } from "../frame/application-paths";
import { liveMainWindow } from "../frame/application-state";
import { reportDiagnosticError } from "../frame/diagnostics";

const MAX_NOTES_LENGTH = 20_000;

/** Completes when the user has dismissed the box. */
export async function showWhatsNew() {
  const parent = BrowserWindow.getFocusedWindow() ?? liveMainWindow();
  const box = await whatsNewBox(app.getVersion());
  // Reading the notes takes time in which the parent may have been destroyed, so it is checked
  // again here. The box then stands on its own.
  if (parent && !parent.isDestroyed()) await dialog.showMessageBox(parent, box);
  else await dialog.showMessageBox(box);
}

export async function whatsNewBox(
  version: string,
  notesPath = resourcePath(`release-notes/${version}.md`),
): Promise<MessageBoxOptions> {
  const box = {
    title: "What's New",
    message: `What's New in Tolmira ${version}`,
    textWidth: 480,
    buttons: ["OK"],
    defaultId: 0,
    noLink: true,
  };
  try {
    return { ...box, type: "info", detail: await readReleaseNotes(notesPath) };
  } catch (error) {
    // The cause goes to the diagnostics only, and the user sees a general sentence.
    reportDiagnosticError("Reading installed release notes", error);
    const detail = "Release notes could not be loaded from this installation.";
    return { ...box, type: "warning", detail };
  }
}

/** Plain text despite the file's extension, and shown as it is. */
async function readReleaseNotes(path: string) {
  const notes = (await readFile(path, "utf8")).trim();
  // Measured after trimming, so surrounding blank lines do not count and a file of mere whitespace
  // is refused as empty. Exactly 20,000 characters still pass.
  if (!notes || notes.length > MAX_NOTES_LENGTH) {
    throw new Error(`Release notes must contain 1–${MAX_NOTES_LENGTH} characters`);
  }
  return notes;
}
