import { randomUUID } from "node:crypto";
import { type BrowserWindow, dialog, type IpcMain, ipcMain } from "#desktop";
import type { MainWindowLeaveIntent } from "../../shared/bridge";
import { CHANNELS } from "../../shared/bridge-channels";
import { applicationState } from "../frame/application-state";
import { reportDiagnosticError } from "../frame/diagnostics";
import { Lifetime } from "../frame/lifetime";
import { hasLivePage } from "../frame/send-to-window";
import type { BridgeContext } from "../frame/trusted-renderers";
import { bringForward } from "./application-windows";

const REPEAT_REQUEST_MS = 2000;
/** A page that has nothing to ask answers sooner. */
const QUESTION_AFTER_MS = 250;

const mainWindowCloseAllowed = new WeakSet<BrowserWindow>();
const mainWindowUnresponsive = new WeakSet<BrowserWindow>();
const mainWindowClosePending = new WeakSet<BrowserWindow>();
const awaitsFirstPage = new WeakSet<BrowserWindow>();
let pendingDecision: Promise<boolean> | undefined;

/** From now on the window closes only with its page's approval, or during shutdown. */
export function guardMainWindowClose(window: BrowserWindow, { isLoading = false } = {}) {
  if (isLoading) awaitsFirstPage.add(window);
  window.webContents.once("did-finish-load", () => awaitsFirstPage.delete(window));
  window.on("unresponsive", () => mainWindowUnresponsive.add(window));
  window.on("responsive", () => mainWindowUnresponsive.delete(window));
  window.on("close", (event) => {
    if (mainWindowCloseAllowed.delete(window) || applicationState.applicationShuttingDown) return;
    event.preventDefault();
    closeMainWindowSafely(window).catch((error) =>
      reportDiagnosticError("Closing the main window", error),
    );
  });
}

export async function closeMainWindowSafely(window: BrowserWindow): Promise<boolean> {
  mainWindowClosePending.add(window);
  const allowed = await requestMainRendererLeave(window, "window");
  // Of all the requests that shared this answer, the first closes the window.
  if (mainWindowClosePending.delete(window) && allowed && !window.isDestroyed()) {
    mainWindowCloseAllowed.add(window);
    window.close();
  }
  return allowed;
}

/** One question at a time: a request that overlaps another shares its answer. Never rejects. */
export function requestMainRendererLeave(
  window: BrowserWindow,
  intent: MainWindowLeaveIntent,
): Promise<boolean> {
  pendingDecision ??= awaitMainWindowLeaveDecision(window, intent).finally(() => {
    pendingDecision = undefined;
  });
  return pendingDecision;
}

interface LeaveOptions {
  ipc?: Pick<IpcMain, "on" | "removeListener">;
  confirmForceClose?: (window: BrowserWindow) => Promise<boolean>;
}

/**
 * Waits without a limit while the page responds, for it may be asking the user. A page that is
 * gone, or has never come, has nothing to protect, and for one that hangs the user decides.
 */
export async function awaitMainWindowLeaveDecision(
  window: BrowserWindow,
  intent: MainWindowLeaveIntent,
  { ipc = ipcMain, confirmForceClose = showForceCloseBox }: LeaveOptions = {},
): Promise<boolean> {
  if (!hasLivePage(window) || window.webContents.isCrashed()) return true;
  if (awaitsFirstPage.has(window)) return true;
  const page = window.webContents;
  const requestId = randomUUID();
  const subscriptions = new Lifetime();

  const decision = new Promise<boolean>((settle) => {
    const allow = () => settle(true);
    let boxIsShowing = false;

    function sendRequest() {
      try {
        page.send(CHANNELS.leaveRequested, requestId, intent);
      } catch {
        allow();
      }
    }

    function askUser() {
      if (boxIsShowing) return;
      boxIsShowing = true;
      confirmForceClose(window).then(
        (forced) => {
          settle(forced);
          // An ordinary close would wait for the handlers of the very page that hangs.
          if (forced && !window.isDestroyed()) window.destroy();
        },
        (error) => {
          reportDiagnosticError("Showing unresponsive main-window close confirmation", error);
          settle(false);
        },
      );
    }

    function hearDecision({ sender }: BridgeContext, id: unknown, allowed: unknown) {
      const isAnswer = sender === page && id === requestId && typeof allowed === "boolean";
      if (isAnswer && !boxIsShowing) settle(allowed);
    }

    ipc.on(CHANNELS.leaveDecision, hearDecision);
    window.on("closed", allow);
    window.on("unresponsive", askUser);
    page.on("destroyed", allow);
    page.on("render-process-gone", allow);
    // A document that was loading, or that replaced the one we asked, has not heard the request.
    page.on("did-finish-load", sendRequest);
    // A hang only shows when a message goes unheard, and the page may hang after it has heard ours.
    subscriptions.interval(sendRequest, REPEAT_REQUEST_MS);
    // The window may be minimised or behind another, and nobody would see its question there.
    subscriptions.timeout(() => bringForward(window), QUESTION_AFTER_MS);
    subscriptions.add(() => {
      ipc.removeListener(CHANNELS.leaveDecision, hearDecision);
      window.off("closed", allow);
      window.off("unresponsive", askUser);
      page.off("destroyed", allow);
      page.off("render-process-gone", allow);
      page.off("did-finish-load", sendRequest);
    });

    sendRequest();
    if (mainWindowUnresponsive.has(window)) askUser();
  });
  return decision.finally(() => subscriptions.end());
}

async function showForceCloseBox(window: BrowserWindow) {
  const { response } = await dialog.showMessageBox(window, {
    type: "warning",
    title: "Tolmira is not responding",
    message: "Tolmira cannot check for unsaved preset changes.",
    detail: "Force closing may discard unsaved changes. Cancel to keep Tolmira open.",
    buttons: ["Cancel", "Force Close"],
    defaultId: 0,
    cancelId: 0,
    noLink: true,
  });
  return response === 1;
}
