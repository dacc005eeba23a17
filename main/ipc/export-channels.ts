/*
 * Registers the requests through which a page starts an export or cancels an audiogram. A table
 * pairs each export channel with its texts and a `run` function, and one loop turns every entry
 * into a handler that checks the sender, loads the exporters and runs the entry. `run` gives the
 * exporter a callback that opens the destination dialog, so the exporter decides when to ask and
 * with what suggestion.
 */
import { type BrowserWindow, ipcMain } from "#desktop";
import { CHANNELS } from "../../shared/bridge-channels";
import { exporters } from "../exports/exporters";
import { reportDiagnosticError } from "../frame/diagnostics";
import { sendToWindow } from "../frame/send-to-window";
import { getTrustedRenderer, MAIN_RENDERER_ROLES } from "../frame/trusted-renderers";
import {
  chooseAudioDestination,
  chooseAudiogramDestination,
  choosePlaylistDestination,
  chooseProjectDestination,
} from "./export-dialogs";

type Exporters = NonNullable<typeof exporters.loaded>;

interface ExportChannel {
  channel: string;
  /** Under which the log gets the cause of a failure. */
  scope: string;
  /** All that the page learns of a failure. */
  failure: string;
  run(loaded: Exporters, window: BrowserWindow, request: unknown): Promise<unknown>;
}

const EXPORT_CHANNELS: ExportChannel[] = [
  {
    channel: CHANNELS.exportGeneratedAudio,
    scope: "Exporting generated audio",
    failure: "Audio export failed",
    run: ({ audio }, window, request) =>
      audio.export(request, (asked) => chooseAudioDestination(window, asked)),
  },
  {
    channel: CHANNELS.exportTolmiraProjectAudio,
    scope: "Exporting Project audio",
    failure: "Project audio export failed",
    run: ({ audio }, window, request) =>
      audio.exportTolmiraProject(request, (asked) => chooseProjectDestination(window, asked)),
  },
  {
    channel: CHANNELS.exportPlaylist,
    scope: "Exporting playlist",
    failure:
      "Playlist export failed. Check that every track is available and the destination is writable.",
    run: ({ audio }, window, id) =>
      audio.exportPlaylist(id, (name) => choosePlaylistDestination(window, name)),
  },
  {
    channel: CHANNELS.exportAudiogram,
    scope: "Exporting audiogram",
    failure: "Audiogram export failed",
    // This export takes a third callback: progress goes to the asking window on a channel of its
    // own, apart from the final answer.
    run: ({ audiogram }, window, request) =>
      audiogram.export(
        request,
        (asked) => chooseAudiogramDestination(window, asked),
        (progress) => sendToWindow(window, CHANNELS.audiogramExportProgress, progress),
      ),
  },
];

/** Lets the main window's page export. It never learns a path. */
export function registerExportChannels() {
  for (const { channel, scope, failure, run } of EXPORT_CHANNELS) {
    ipcMain.handle(channel, async (event, request) => {
      // Stands before the `try`, so a refused sender is not logged as a failed export and does not
      // get the export's failure text.
      const { window } = getTrustedRenderer(event, MAIN_RENDERER_ROLES);
      try {
        // The `await` keeps a rejection inside this `try`. A promise returned bare would bypass
        // the `catch`, and the page would get the original error.
        return await run(await exporters.load(), window, request);
      } catch (error) {
        reportDiagnosticError(scope, error);
        throw new Error(failure);
      }
    });
  }
  ipcMain.handle(CHANNELS.cancelAudiogramExport, async (event) => {
    getTrustedRenderer(event, MAIN_RENDERER_ROLES);
    const { audiogram } = await exporters.load();
    return { cancelled: await audiogram.cancel() };
  });
}
