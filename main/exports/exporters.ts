import { ipcMain } from "#desktop";
import { CHANNELS } from "../../shared/bridge-channels";
import { notInThisVersion } from "../frame/not-in-this-version";
import { getTrustedRenderer, MAIN_RENDERER_ROLES } from "../frame/trusted-renderers";

export interface Exporter {
  /** Refuses new exports from now on. */
  beginShutdown(): void;
  /** Completes when the running exports have ended. */
  shutdown(): Promise<void>;
}

/** What quitting must wait for. This version exports nothing. */
export const EXPORTERS: readonly Exporter[] = [];

export function registerExportChannels() {
  for (const channel of [
    CHANNELS.exportGeneratedAudio,
    CHANNELS.exportAudiogram,
    CHANNELS.exportPlaylist,
    CHANNELS.exportTolmiraProjectAudio,
  ]) {
    ipcMain.handle(channel, (event) => {
      getTrustedRenderer(event, MAIN_RENDERER_ROLES);
      throw notInThisVersion("Exporting");
    });
  }
  ipcMain.handle(CHANNELS.cancelAudiogramExport, (event) => {
    getTrustedRenderer(event, MAIN_RENDERER_ROLES);
    return { cancelled: false };
  });
}
