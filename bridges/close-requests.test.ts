import { EventEmitter } from "node:events";
import { setImmediate as nextTurn } from "node:timers/promises";
import { beforeEach, expect, it, vi } from "vitest";
import { CHANNELS } from "../shared/bridge-channels";

// What the shell hands to a bridge script.
const ipcRenderer = Object.assign(new EventEmitter(), { send: vi.fn() });
vi.stubGlobal("desktopBridge", { ipcRenderer });
const { answerLeaveRequests, flushBeforeClose } = await import("./close-requests");

beforeEach(() => void ipcRenderer.removeAllListeners());

/** Sends a request as the host would, and gives the answers to it. */
async function answersTo(channel: string, id: string, intent?: string) {
  ipcRenderer.send.mockClear();
  ipcRenderer.emit(channel, {}, id, intent);
  await nextTurn();
  return ipcRenderer.send.mock.calls.map(([, answeredId, answer]) => answeredId === id && answer);
}

it("asks the page once for each well-formed leave request", async () => {
  answerLeaveRequests()((intent) => intent === "quit");
  const id = crypto.randomUUID();
  expect(await answersTo(CHANNELS.leaveRequested, "1", "quit")).toEqual([]);
  expect(await answersTo(CHANNELS.leaveRequested, id, "reload")).toEqual([]);
  expect(await answersTo(CHANNELS.leaveRequested, id, "quit")).toEqual([true]);
  expect(await answersTo(CHANNELS.leaveRequested, id, "quit")).toEqual([]);
});

it("tells the host whether an instrument's page could save", async () => {
  const flush = vi.fn().mockRejectedValueOnce(new Error("Not saved"));
  const unsubscribe = flushBeforeClose("jam")(flush);
  const ask = () => answersTo("jam-flush-before-close", crypto.randomUUID());
  expect([await ask(), await ask()]).toEqual([[false], [true]]);
  unsubscribe();
  expect(await ask(), "without a subscriber there is nothing to save").toEqual([true]);
  expect(flush).toHaveBeenCalledTimes(2);
});
