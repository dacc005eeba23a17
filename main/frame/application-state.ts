import type { BrowserWindow } from "#desktop";

/** What windows and bridge handlers must know of the application's life. */
export const applicationState: {
  /** Set when a quit was approved or the start failed, and never cleared. */
  applicationShuttingDown: boolean;
  /** Where the pages are served: known once the server listens, forgotten when it closes. */
  applicationRendererUrl: string | null;
  mainWindow: BrowserWindow | null;
  /** True while the main page is being asked whether the application may quit. */
  quitApprovalPending: boolean;
} = {
  applicationShuttingDown: false,
  applicationRendererUrl: null,
  mainWindow: null,
  quitApprovalPending: false,
};

/** The address from which a new window may load, or null when none may open. */
export function openRendererUrl(): string | null {
  return applicationState.applicationShuttingDown ? null : applicationState.applicationRendererUrl;
}

export function liveMainWindow(): BrowserWindow | null {
  const { mainWindow } = applicationState;
  return mainWindow && !mainWindow.isDestroyed() ? mainWindow : null;
}

export function assertNotShuttingDown() {
  if (applicationState.applicationShuttingDown) throw new Error("Tolmira is shutting down.");
}
