/*
 * Holds the message names that both sides of the bridge must spell alike, grouped by who sends and
 * whether an answer is expected. Fixed names stand in one constant map, while those for closing an
 * instrument's window are built from its id. A key isn't always its name in camel case: `getTheme`
 * stands for "get-app-theme", and `leaveDecision` for "main-window-leave-decision". Code on either
 * side should therefore go through the keys, and two entries must not share a name, or their
 * messages would mix.
 */
import type { InstrumentId } from "./instruments";

/** The names under which bridge scripts and host exchange their messages. */
export const CHANNELS = {
  // Requests of a page
  getApiSession: "get-api-session",
  getTheme: "get-app-theme",
  writeClipboardText: "write-clipboard-text",
  exportGeneratedAudio: "export-generated-audio",
  exportAudiogram: "export-audiogram",
  cancelAudiogramExport: "cancel-audiogram-export",
  exportPlaylist: "export-playlist",
  exportTolmiraProjectAudio: "export-tolmira-project-audio",
  openInstrumentWindow: "open-instrument-window",
  openDocumentationWindow: "open-documentation-window",
  openLicenseNotices: "open-license-notices",
  selectModelStorageLocation: "select-model-storage-location",
  resetModelStorageLocation: "reset-model-storage-location",
  useDefaultModelFolder: "use-default-model-folder",
  selectLibraryStorageLocation: "select-library-storage-location",
  resetLibraryStorageLocation: "reset-library-storage-location",
  useDefaultLibraryFolder: "use-default-library-folder",
  showModelsPage: "show-models-page",
  requestMainWindowClose: "request-main-window-close",
  selectJamAudioPrompt: "select-jam-audio-prompt",
  selectInstrumentAudioPrompt: "select-instrument-audio-prompt",
  selectVorelPrefillAudio: "select-vorel-prefill-audio",
  selectSongAudioInput: "select-song-audio-input",
  selectProjectImage: "select-project-image",
  takeMcpProject: "take-mcp-project",

  // Events of a page
  leaveDecision: "main-window-leave-decision",
  setMenuEnabled: "set-menu-enabled",
  reportRendererError: "report-renderer-error",

  // Events of the host
  themeChanged: "app-theme-changed",
  audiogramExportProgress: "audiogram-export-progress",
  modelStorageProgress: "model-storage-progress",
  libraryStorageProgress: "library-storage-progress",
  leaveRequested: "main-window-leave-requested",
  menuAction: "menu-action",
  mcpProjectAvailable: "mcp-project-available",
} as const;

/** The exchange before an instrument's window closes. */
export function instrumentCloseChannels(id: InstrumentId) {
  // The id becomes the prefix, which keeps the instruments' exchanges apart. An id of "jam" would
  // give "jam-flush-before-close", "jam-flush-before-close-complete" and "jam-close-aborted".
  return {
    flush: `${id}-flush-before-close`,
    flushComplete: `${id}-flush-before-close-complete`,
    closeAborted: `${id}-close-aborted`,
  };
}
