import { setImmediate as nextTurn } from "node:timers/promises";
import { BrowserWindow, type BrowserWindowConstructorOptions } from "#desktop";
import { setAwakeTimeout } from "../../shared/awake-timeout";
import type { MenuAction } from "../../shared/menu-actions";
import { bridgeScriptPath } from "../frame/application-paths";
import { reportDiagnosticError } from "../frame/diagnostics";
import {
  isRoleRoute,
  type RendererRole,
  registerTrustedRenderer,
  unregisterTrustedRenderer,
} from "../frame/trusted-renderers";
import { attachExternalLinkHandlers } from "../native/external-links";
import { trackWindowMenuState } from "../native/menu-state";
import { appearanceBackgroundColor } from "./appearance";

const FIRST_LOAD_LIMIT_MS = 90_000;
const CRASH_LOOP_MS = 60_000;

export interface ApplicationWindowOptions extends BrowserWindowConstructorOptions {
  role: RendererRole;
  origin: string;
  bridge: Parameters<typeof bridgeScriptPath>[0];
  /** What the File menu offers until the page says otherwise. */
  menuActions: MenuAction[];
  /** Hears the page's wish to open one of our own addresses in a new window. */
  onInternalWindowOpen?: (url: URL) => void;
}

/** A themed, sandboxed window that is trusted in its role and stays on its own pages. */
export function createApplicationWindow({
  role,
  origin,
  bridge,
  menuActions,
  onInternalWindowOpen,
  ...options
}: ApplicationWindowOptions): BrowserWindow {
  const window = new BrowserWindow({
    backgroundColor: appearanceBackgroundColor(),
    titleBarStyle: "hidden",
    trafficLightPosition: { x: 16, y: 14 },
    webPreferences: {
      preload: bridgeScriptPath(bridge),
      sandbox: true,
      contextIsolation: true,
      nodeIntegration: false,
    },
    ...options,
  });
  // An instrument has a live session to end first, and sees to its crash itself.
  if (!role.startsWith("instrument:")) reloadAfterCrash(window);
  registerTrustedRenderer(window, role, origin);
  window.on("closed", () => unregisterTrustedRenderer(window));
  trackWindowMenuState(window, menuActions);
  attachExternalLinkHandlers(window, origin, {
    allowInternalNavigation: (url) => isRoleRoute(role, url),
    onInternalWindowOpen,
  });
  return window;
}

/** Or the browser would show its own excuse. It does for a page that crashes again at once. */
function reloadAfterCrash(window: BrowserWindow) {
  let lastCrashAt = Number.NEGATIVE_INFINITY;
  window.webContents.on("render-process-gone", async () => {
    const crashedJustNow = performance.now() - lastCrashAt < CRASH_LOOP_MS;
    lastCrashAt = performance.now();
    // Electron itself crashes when a page is loaded while it still tells of the crash.
    await nextTurn();
    if (crashedJustNow || window.isDestroyed()) return;
    window.loadURL(window.webContents.getURL()).catch((error) => {
      if (!window.isDestroyed()) reportDiagnosticError("Reloading a crashed page", error);
    });
  });
}

export function bringForward(window: BrowserWindow) {
  if (window.isMinimized()) window.restore();
  window.show();
  window.focus();
}

/** Whatever its page calls itself. */
export function preserveWindowTitle(window: BrowserWindow, title: string) {
  window.on("page-title-updated", (event) => {
    event.preventDefault();
    window.setTitle(title);
  });
}

export async function loadFirstPage(window: BrowserWindow, url: string) {
  let callOffTimeout = () => {};
  const timeout = new Promise<never>((_resolve, reject) => {
    const giveUp = () => reject(new Error("The window’s page did not load in time."));
    callOffTimeout = setAwakeTimeout(giveUp, FIRST_LOAD_LIMIT_MS);
  });
  await Promise.race([window.loadURL(url), timeout]).finally(callOffTimeout);
}
