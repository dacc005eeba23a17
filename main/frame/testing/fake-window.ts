import { EventEmitter } from "node:events";
import { onTestFinished, vi } from "vitest";
import type { BrowserWindow } from "#desktop";
import {
  type RendererRole,
  registerTrustedRenderer,
  unregisterTrustedRenderer,
} from "../trusted-renderers";

export const PAGE_ORIGIN = "http://127.0.0.1:4100";

let lastId = 0;

/** A window without a browser. A test emits its events and reads what it was told. */
export function fakeWindow(path = "/") {
  const id = ++lastId;
  let destroyed = false;
  const page = Object.assign(new EventEmitter(), {
    id,
    mainFrame: { url: new URL(path, PAGE_ORIGIN).href },
    getURL: () => page.mainFrame.url,
    getOSProcessId: () => 0,
    isDestroyed: () => destroyed,
    isCrashed: vi.fn(() => false),
    send: vi.fn<BrowserWindow["webContents"]["send"]>(),
    executeJavaScript: vi.fn(),
    sendInputEvent: vi.fn(),
    setWindowOpenHandler: vi.fn<BrowserWindow["webContents"]["setWindowOpenHandler"]>(),
  });
  const window = Object.assign(new EventEmitter(), {
    id,
    webContents: page,
    isDestroyed: () => destroyed,
    isFocused: vi.fn(() => false),
    isMinimized: vi.fn(() => false),
    loadURL: vi.fn(),
    show: vi.fn(),
    focus: vi.fn(),
    restore: vi.fn(),
    setTitle: vi.fn(),
    setBackgroundColor: vi.fn(),
    close() {
      let prevented = false;
      window.emit("close", { preventDefault: () => (prevented = true) });
      if (!prevented) window.destroy();
    },
    destroy() {
      destroyed = true;
      window.emit("closed");
    },
    /** What a bridge message from this window's page comes with. */
    context: { sender: page, senderFrame: page.mainFrame },
  });
  return window satisfies BrowserWindow;
}

/** A fake window that is registered until the test ends. */
export function trustedWindow(role: RendererRole, path = "/") {
  const window = fakeWindow(path);
  registerTrustedRenderer(window, role, PAGE_ORIGIN);
  onTestFinished(() => unregisterTrustedRenderer(window));
  return window;
}
