import type { ApiSession } from "./api";
import type { AppThemeId } from "./app-theme";
import type {
  AudiogramExportProgress,
  AudiogramExportRequest,
  FileExportResult,
  FolderExportResult,
  GeneratedAudioExportRequest,
} from "./exports";
import type { InstrumentId } from "./instruments";
import type { McpProjectTarget } from "./mcp-destinations";
import type { MenuAction, MenuEvent } from "./menu-actions";
import type { RendererDiagnosticReport } from "./renderer-diagnostics";
import type { StorageMoveResult, StorageRelocationProgress } from "./storage-location";

declare global {
  interface Window {
    /**
     * Whole in the main and instrument windows. The feedback window has `getApiSession` alone,
     * and the other windows have no such object.
     */
    readonly electronAPI?: Partial<ElectronApi>;
    readonly tolmiraTheme?: AppThemeBridge;
  }
}

/** All that a page can ask of the host besides the local API. */
export interface ElectronApi {
  getApiSession(): Promise<ApiSession>;
  writeClipboardText(text: string): Promise<void>;

  exportGeneratedAudio(request: GeneratedAudioExportRequest): Promise<FileExportResult>;
  exportAudiogram(request: AudiogramExportRequest): Promise<FileExportResult>;
  cancelAudiogramExport(): Promise<{ cancelled: boolean }>;
  onAudiogramExportProgress(callback: (progress: AudiogramExportProgress) => void): Unsubscribe;
  exportPlaylist(playlistId: string): Promise<FileExportResult>;
  exportTolmiraProjectAudio(projectId: string): Promise<FolderExportResult>;

  openInstrumentWindow(instrumentId: InstrumentId): Promise<void>;
  openDocumentationWindow(): Promise<void>;
  openLicenseNotices(): Promise<void>;

  selectModelStorageLocation(): Promise<StorageMoveResult>;
  resetModelStorageLocation(): Promise<StorageMoveResult>;
  /** The way out of a drive that stays away. The host asks the user first. */
  useDefaultModelFolder(): Promise<StorageMoveResult>;
  onModelStorageProgress(callback: (progress: StorageRelocationProgress) => void): Unsubscribe;
  onLibraryStorageProgress(callback: (progress: StorageRelocationProgress) => void): Unsubscribe;
  selectLibraryStorageLocation(): Promise<StorageMoveResult>;
  resetLibraryStorageLocation(): Promise<StorageMoveResult>;
  /** The way out of a drive that stays away. The host asks the user first. */
  useDefaultLibraryFolder(): Promise<StorageMoveResult>;

  showModelsPage(): Promise<void>;
  requestMainWindowClose(): Promise<void>;
  /** Only the newest subscriber is asked. One that fails has said no. */
  onMainWindowLeaveRequested(callback: MainWindowLeaveHandler): Unsubscribe;

  selectJamAudioPrompt(sessionId: string): Promise<FileSelection | null>;
  selectColliderAudioPrompt(sessionId: string, promptId: string): Promise<FileSelection | null>;
  selectVorelAudioPrompt(sessionId: string, promptId: string): Promise<FileSelection | null>;
  selectVorelPrefillAudio(sessionId: string): Promise<FileSelection | null>;
  selectSongAudioInput(): Promise<FileSelection | null>;
  selectProjectImage(): Promise<FileSelection | null>;

  onJamFlushBeforeClose(flush: () => unknown): Unsubscribe;
  onColliderFlushBeforeClose(flush: () => unknown): Unsubscribe;
  onVorelFlushBeforeClose(flush: () => unknown): Unsubscribe;
  onJamCloseAborted(callback: () => void): Unsubscribe;
  onColliderCloseAborted(callback: () => void): Unsubscribe;
  onVorelCloseAborted(callback: () => void): Unsubscribe;

  onMenuAction(callback: (action: MenuEvent) => void): Unsubscribe;
  takeMcpProject(): Promise<McpProjectTarget | null>;
  onMcpProjectAvailable(callback: () => void): Unsubscribe;
  setMenuEnabled(actions: readonly MenuAction[]): void;
  reportRendererError(report: RendererDiagnosticReport): void;
}

/** Every window has this one, also those that may not call the API. */
export interface AppThemeBridge {
  getTheme(): Promise<AppThemeId>;
  onThemeChanged(callback: (theme: AppThemeId) => void): Unsubscribe;
}

export type Unsubscribe = () => void;

/** Whether the main window is about to close, or the application to quit. */
export type MainWindowLeaveIntent = "window" | "quit";
export type MainWindowLeaveHandler = (intent: MainWindowLeaveIntent) => boolean | Promise<boolean>;

/** A file chosen in a native dialog. The page never learns its path. */
export interface FileSelection {
  selectionToken: string;
  displayName: string;
}
