import { ipcRenderer } from "#desktop/bridge";
import type { MainWindowLeaveHandler, MainWindowLeaveIntent, Unsubscribe } from "../shared/bridge";
import { CHANNELS, instrumentCloseChannels } from "../shared/bridge-channels";
import type { InstrumentId } from "../shared/instruments";
import { subscribe } from "./host-messages";

const REQUEST_ID = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

/**
 * Answers the host's leave requests from now on, so that a page which never gets as far as
 * subscribing can still be left. Gives the function through which the page subscribes.
 */
export function answerLeaveRequests(): (handler: MainWindowLeaveHandler) => Unsubscribe {
  const mainWindowLeaveSubscriptions = new Set<{ handler: MainWindowLeaveHandler }>();
  let lastRequestId: string | undefined;

  async function mayLeave(intent: MainWindowLeaveIntent) {
    const newest = [...mainWindowLeaveSubscriptions].at(-1);
    try {
      return !newest || (await newest.handler(intent)) === true;
    } catch {
      return false;
    }
  }

  subscribe(CHANNELS.leaveRequested, async (requestId, intent) => {
    if (!isRequestId(requestId) || (intent !== "window" && intent !== "quit")) return;
    // The host repeats its request until it is answered, and the page is asked only once.
    if (requestId === lastRequestId) return;
    lastRequestId = requestId;
    ipcRenderer.send(CHANNELS.leaveDecision, requestId, await mayLeave(intent));
  });

  return (handler) => {
    const subscriber = { handler };
    mainWindowLeaveSubscriptions.add(subscriber);
    return () => {
      mainWindowLeaveSubscriptions.delete(subscriber);
    };
  };
}

/**
 * The bridge member through which an instrument page saves its changes before it is closed. A page
 * that hasn't subscribed yet has nothing to save, and the host is told so at once.
 */
export function flushBeforeClose(id: InstrumentId): (flush: () => unknown) => Unsubscribe {
  const channels = instrumentCloseChannels(id);
  const subscribers = new Set<{ flush: () => unknown }>();
  let lastRequestId: string | undefined;

  subscribe(channels.flush, async (requestId) => {
    if (!isRequestId(requestId) || requestId === lastRequestId) return;
    lastRequestId = requestId;
    const outcomes = await Promise.allSettled([...subscribers].map(async ({ flush }) => flush()));
    const flushed = outcomes.every(({ status }) => status === "fulfilled");
    ipcRenderer.send(channels.flushComplete, requestId, flushed);
  });

  return (flush) => {
    const subscriber = { flush };
    subscribers.add(subscriber);
    return () => {
      subscribers.delete(subscriber);
    };
  };
}

function isRequestId(value: unknown): value is string {
  return typeof value === "string" && REQUEST_ID.test(value);
}
