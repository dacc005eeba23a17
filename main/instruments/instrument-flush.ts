/*
 * Asks an instrument's page to save its pending changes and waits for the matching answer. The
 * first of an answer, the page's destruction, a failed send or the timeout settles the promise,
 * and the listeners are then given up through one shared Lifetime. A page that is not live is
 * refused before anything is subscribed.
 */
import { randomUUID } from "node:crypto";
import { type BrowserWindow, type IpcMain, ipcMain } from "#desktop";
import { instrumentCloseChannels } from "../../shared/bridge-channels";
import { INSTRUMENT_WINDOW_TITLES, type InstrumentId } from "../../shared/instruments";
import { Lifetime } from "../frame/lifetime";
import { hasLivePage } from "../frame/send-to-window";
import {
  type BridgeContext,
  getTrustedRenderer,
  instrumentRendererRoles,
} from "../frame/trusted-renderers";

const INSTRUMENT_CLOSE_FLUSH_TIMEOUT_MS = 5000;

/** The page hangs, as opposed to having tried and failed. */
export class FlushTimeoutError extends Error {}

/** Completes when the page has saved what it still had to send. */
export async function requestInstrumentRendererFlush(
  id: InstrumentId,
  window: BrowserWindow,
  ipc: Pick<IpcMain, "on" | "removeListener"> = ipcMain,
): Promise<void> {
  const renderer = `${INSTRUMENT_WINDOW_TITLES[id]} renderer`;
  if (!hasLivePage(window)) throw new Error(`${renderer} is unavailable`);
  const page = window.webContents;
  const channels = instrumentCloseChannels(id);
  const requestId = randomUUID();
  const subscriptions = new Lifetime();

  const flushed = new Promise<void>((resolve, reject) => {
    const hearEnd = () => reject(new Error(`${renderer} was destroyed`));

    function sendRequest() {
      try {
        page.send(channels.flush, requestId);
      } catch {
        reject(new Error(`${renderer} flush request failed`));
      }
    }

    function hearAnswer(context: BridgeContext, answeredId: unknown, ok: unknown) {
      // Answers to another request or from another window are passed over, not treated as
      // failures, so the wait goes on.
      if (answeredId !== requestId || senderWindow(context, id) !== window) return;
      if (ok === true) resolve();
      else reject(new Error(`${renderer} could not flush pending changes`));
    }

    // Listening starts before the first send, because an answer that arrives during the send would
    // otherwise be lost.
    ipc.on(channels.flushComplete, hearAnswer);
    page.on("destroyed", hearEnd);
    // A document that was still on its way has not heard the request.
    page.on("did-finish-load", sendRequest);
    subscriptions.add(() => {
      ipc.removeListener(channels.flushComplete, hearAnswer);
      page.off("destroyed", hearEnd);
      page.off("did-finish-load", sendRequest);
    });
    subscriptions.timeout(
      () => reject(new FlushTimeoutError(`${renderer} flush timed out`)),
      INSTRUMENT_CLOSE_FLUSH_TIMEOUT_MS,
    );
    // A page that finishes loading later gets the same id again. If it answers twice, the second
    // answer changes nothing, as the promise is already settled.
    sendRequest();
  });
  return flushed.finally(() => subscriptions.end());
}

function senderWindow(context: BridgeContext, id: InstrumentId) {
  try {
    // A sender that fails the role lookup yields undefined, which never equals the awaited window,
    // so its message is ignored instead of throwing inside the listener.
    return getTrustedRenderer(context, instrumentRendererRoles(id)).window;
  } catch {
    return undefined;
  }
}
