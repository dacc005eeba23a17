import type { BrowserWindow } from "#desktop";

export function hasLivePage(window: BrowserWindow): boolean {
  return !window.isDestroyed() && !window.webContents.isDestroyed();
}

/** Sends a bridge event, unless the window or its page is gone. */
export function sendToWindow(window: BrowserWindow, channel: string, ...values: unknown[]) {
  if (hasLivePage(window)) window.webContents.send(channel, ...values);
}
