// The bridge script of the main window and the instrument windows.
import { contextBridge, ipcRenderer } from "#desktop/bridge";
import type { ElectronApi } from "../shared/bridge";
import { CHANNELS, instrumentCloseChannels } from "../shared/bridge-channels";
import type { MenuEvent } from "../shared/menu-actions";
import { answerLeaveRequests, flushBeforeClose } from "./close-requests";
import { ask, subscribe, subscription } from "./host-messages";
import { isAudiogramExportProgress, isStorageRelocationProgress } from "./progress";
import { exposeAppThemeBridge } from "./theme-bridge";

const request =
  (channel: string, ...leading: unknown[]) =>
  <Answer>(...values: unknown[]) =>
    ask<Answer>(channel, ...leading, ...values);

// A member without arguments may well be a click handler, and an event can't cross the bridge.
const command =
  (channel: string) =>
  <Answer>() =>
    ask<Answer>(channel);

const signal = (channel: string) => (callback: () => void) => subscribe(channel, () => callback());

contextBridge.exposeInMainWorld("electronAPI", {
  getApiSession: command(CHANNELS.getApiSession),
  writeClipboardText: request(CHANNELS.writeClipboardText),

  exportGeneratedAudio: request(CHANNELS.exportGeneratedAudio),
  exportAudiogram: request(CHANNELS.exportAudiogram),
  cancelAudiogramExport: command(CHANNELS.cancelAudiogramExport),
  onAudiogramExportProgress: subscription(
    CHANNELS.audiogramExportProgress,
    isAudiogramExportProgress,
  ),
  exportPlaylist: request(CHANNELS.exportPlaylist),
  exportTolmiraProjectAudio: (projectId) => ask(CHANNELS.exportTolmiraProjectAudio, { projectId }),

  openInstrumentWindow: request(CHANNELS.openInstrumentWindow),
  openDocumentationWindow: command(CHANNELS.openDocumentationWindow),
  openLicenseNotices: command(CHANNELS.openLicenseNotices),

  selectModelStorageLocation: command(CHANNELS.selectModelStorageLocation),
  resetModelStorageLocation: command(CHANNELS.resetModelStorageLocation),
  useDefaultModelFolder: command(CHANNELS.useDefaultModelFolder),
  onModelStorageProgress: subscription(CHANNELS.modelStorageProgress, isStorageRelocationProgress),
  onLibraryStorageProgress: subscription(
    CHANNELS.libraryStorageProgress,
    isStorageRelocationProgress,
  ),
  selectLibraryStorageLocation: command(CHANNELS.selectLibraryStorageLocation),
  resetLibraryStorageLocation: command(CHANNELS.resetLibraryStorageLocation),
  useDefaultLibraryFolder: command(CHANNELS.useDefaultLibraryFolder),

  showModelsPage: command(CHANNELS.showModelsPage),
  requestMainWindowClose: command(CHANNELS.requestMainWindowClose),
  onMainWindowLeaveRequested: answerLeaveRequests(),

  selectJamAudioPrompt: request(CHANNELS.selectJamAudioPrompt),
  selectColliderAudioPrompt: request(CHANNELS.selectInstrumentAudioPrompt, "collider"),
  selectVorelAudioPrompt: request(CHANNELS.selectInstrumentAudioPrompt, "vorel"),
  selectVorelPrefillAudio: request(CHANNELS.selectVorelPrefillAudio),
  selectSongAudioInput: command(CHANNELS.selectSongAudioInput),
  selectProjectImage: command(CHANNELS.selectProjectImage),

  onJamFlushBeforeClose: flushBeforeClose("jam"),
  onColliderFlushBeforeClose: flushBeforeClose("collider"),
  onVorelFlushBeforeClose: flushBeforeClose("vorel"),
  onJamCloseAborted: signal(instrumentCloseChannels("jam").closeAborted),
  onColliderCloseAborted: signal(instrumentCloseChannels("collider").closeAborted),
  onVorelCloseAborted: signal(instrumentCloseChannels("vorel").closeAborted),

  onMenuAction: (callback) =>
    subscribe(CHANNELS.menuAction, (action) => callback(action as MenuEvent)),
  takeMcpProject: command(CHANNELS.takeMcpProject),
  onMcpProjectAvailable: signal(CHANNELS.mcpProjectAvailable),
  setMenuEnabled: (actions) => ipcRenderer.send(CHANNELS.setMenuEnabled, actions),
  reportRendererError: (report) => ipcRenderer.send(CHANNELS.reportRendererError, report),
} satisfies ElectronApi);
exposeAppThemeBridge();
