import { EventEmitter } from "node:events";
import { describe, expect, it, vi } from "vitest";
import { CHANNELS } from "../../shared/bridge-channels";
import { fakeWindow } from "../frame/testing/fake-window";
import { loggedErrors } from "../frame/testing/logged-errors";
import {
  awaitMainWindowLeaveDecision,
  closeMainWindowSafely,
  guardMainWindowClose,
  requestMainRendererLeave,
} from "./main-window-leave";

type FakeWindow = ReturnType<typeof fakeWindow>;

function askPage(window = fakeWindow(), box = async () => false) {
  const ipc = new EventEmitter();
  const confirmForceClose = vi.fn(box);
  const decision = awaitMainWindowLeaveDecision(window, "quit", { ipc, confirmForceClose });
  const requestId = window.webContents.send.mock.calls[0]?.[1];
  const answer = (allowed: unknown, { from = window, id = requestId } = {}) =>
    ipc.emit(CHANNELS.leaveDecision, from.context, id, allowed);
  return { window, ipc, decision, answer, confirmForceClose };
}

describe("a leave request", () => {
  it("takes only the asked page's yes or no to this very request", async () => {
    const { window, ipc, decision, answer } = askPage();
    answer(true, { from: fakeWindow() });
    answer(true, { id: crypto.randomUUID() });
    answer("yes");
    answer(false);
    expect(await decision).toBe(false);
    expect([ipc, window, window.webContents].flatMap((source) => source.eventNames())).toEqual([]);
  });

  it("brings the window forward when the page has a question", async () => {
    const { window, decision, answer } = askPage();
    window.isMinimized.mockReturnValue(true);
    await expect.poll(() => window.focus.mock.calls.length).toBe(1);
    expect(window.restore).toHaveBeenCalled();
    answer(false);
    expect(await decision).toBe(false);
  });

  it("is repeated for a document that loads meanwhile", async () => {
    const { window, decision, answer } = askPage();
    window.webContents.emit("did-finish-load");
    const [first, second] = window.webContents.send.mock.calls;
    expect(second).toEqual(first);
    answer(true);
    expect(await decision).toBe(true);
  });

  it.each<{ page: string; before?(window: FakeWindow): void; after?(window: FakeWindow): void }>([
    { page: "had crashed", before: (window) => window.webContents.isCrashed.mockReturnValue(true) },
    { page: "crashes", after: (window) => window.webContents.emit("render-process-gone") },
    { page: "loses its window", after: (window) => window.destroy() },
    {
      page: "can't be reached",
      before: (window) =>
        window.webContents.send.mockImplementation(() => {
          throw new Error("Render frame was disposed");
        }),
    },
  ])("is granted when the page $page", async ({ before, after }) => {
    const window = fakeWindow();
    before?.(window);
    const { decision } = askPage(window);
    after?.(window);
    expect(await decision).toBe(true);
  });

  it.each([true, false])("to a hung page is the user's to decide: %s", async (forced) => {
    const { window, decision, answer, confirmForceClose } = askPage(undefined, async () => forced);
    window.emit("unresponsive");
    window.emit("unresponsive");
    answer(!forced);
    expect([await decision, window.isDestroyed()]).toEqual([forced, forced]);
    expect(confirmForceClose).toHaveBeenCalledOnce();
  });

  it("is refused when the page already hangs and the user can't be asked", async () => {
    const log = loggedErrors();
    const window = fakeWindow();
    guardMainWindowClose(window);
    window.emit("unresponsive");
    expect(await askPage(window, () => Promise.reject(new Error("No box"))).decision).toBe(false);
    expect(log[0]).toContain("Showing unresponsive main-window close confirmation");
  });
});

it("asks once when closing and quitting meet, and then closes the window", async () => {
  const window = fakeWindow();
  guardMainWindowClose(window);
  window.close();
  const decisions = [closeMainWindowSafely(window), requestMainRendererLeave(window, "quit")];
  expect(window.isDestroyed()).toBe(false);
  expect(window.webContents.send).toHaveBeenCalledOnce();

  window.webContents.emit("render-process-gone");
  expect(await Promise.all(decisions)).toEqual([true, true]);
  expect(window.isDestroyed()).toBe(true);
});
