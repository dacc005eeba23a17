/*
 * Asks the user where an export goes and returns the chosen path. The file exports build a title
 * and a filter and hand them to one shared save dialog, which fills in defaults. A project export
 * becomes a folder, so it opens a directory picker of its own. Both ways keep a dismissal apart
 * from a confirmed dialog that brings no usable path: the first gives null, the second throws.
 */
import { join } from "node:path";
import { app, type BrowserWindow, dialog } from "#desktop";
import { generatedAudioExportFormatDetails } from "../../shared/exports";
import type { AudiogramDestinationRequest } from "../exports/audiogram/audiogram-exporter";
import type {
  GeneratedAudioExportDestinationRequest,
  TolmiraProjectAudioExportDestinationRequest,
} from "../exports/generated-audio-exporter";
import { generatedAudioOwner } from "../generated-audio/generated-audio-owner";

// Where an export goes. Each dialog answers null when it is dismissed.

export function chooseAudioDestination(
  window: BrowserWindow,
  { projectKind, range, format, suggestedFileName }: GeneratedAudioExportDestinationRequest,
) {
  // The format value also serves as the extension in the filter, so it has to be spelt like one,
  // without a dot.
  const { label, filterName } = generatedAudioExportFormatDetails(format);
  const rangeLabel = range === "trimmed" ? "Trimmed" : "Untrimmed";
  return chooseFile(window, suggestedFileName, {
    title: `Export ${rangeLabel} ${generatedAudioOwner(projectKind).label} as ${label}`,
    filter: { name: filterName, extensions: [format] },
  });
}

export function chooseAudiogramDestination(
  window: BrowserWindow,
  { projectKind, suggestedFileName }: AudiogramDestinationRequest,
) {
  return chooseFile(window, suggestedFileName, {
    title: `Export ${generatedAudioOwner(projectKind).label} Audiogram`,
    filter: { name: "MP4 video", extensions: ["mp4"] },
    noPathMessage: "Audiogram save dialog did not select a file",
  });
}

export function choosePlaylistDestination(window: BrowserWindow, suggestedFileName: string) {
  return chooseFile(window, suggestedFileName, {
    title: "Download Playlist as ZIP",
    buttonLabel: "Save",
    filter: { name: "ZIP archive", extensions: ["zip"] },
  });
}

/**
 * Returns the folder in which the export's own folder will lie. The suggested name appears only in
 * the message, and nothing is created here.
 */
export async function chooseProjectDestination(
  window: BrowserWindow,
  { suggestedDirectoryName }: TolmiraProjectAudioExportDestinationRequest,
) {
  const { canceled, filePaths } = await dialog.showOpenDialog(window, {
    title: "Export Project Audio",
    message: `A new “${suggestedDirectoryName}” folder will be created in the selected location.`,
    buttonLabel: "Export Here",
    defaultPath: app.getPath("downloads"),
    properties: ["openDirectory", "createDirectory"],
  });
  if (canceled) return null;
  // An empty list leaves `folder` undefined, and a second path lands in `others`. Both are
  // refused, so the caller gets exactly one directory or an error.
  const [folder, ...others] = filePaths;
  if (!folder || others.length > 0) {
    throw new Error("Project export dialog did not select one directory");
  }
  return folder;
}

interface SaveDialogTexts {
  title: string;
  buttonLabel?: string;
  filter: { name: string; extensions: string[] };
  noPathMessage?: string;
}

async function chooseFile(
  window: BrowserWindow,
  suggestedFileName: string,
  {
    title,
    buttonLabel = "Export",
    filter,
    noPathMessage = "Save dialog did not select a file",
  }: SaveDialogTexts,
) {
  // Joining the name to the downloads folder makes the dialog open there with the name filled in.
  const { canceled, filePath } = await dialog.showSaveDialog(window, {
    title,
    buttonLabel,
    defaultPath: join(app.getPath("downloads"), suggestedFileName),
    filters: [filter],
    properties: ["createDirectory", "showOverwriteConfirmation"],
  });
  if (canceled) return null;
  // Thrown and not answered with null, since the caller would take null for the user's refusal.
  if (!filePath) throw new Error(noPathMessage);
  return filePath;
}
