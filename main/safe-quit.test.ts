/*
 * Tests the quit coordinator with mocked steps and fake time: a request prepares once, shutdown is
 * retried until it succeeds, and finish then receives the reason for quitting.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { loggedErrors } from "./frame/testing/logged-errors";
import { SafeQuitCoordinator } from "./safe-quit";

// Vitest runs the returned function after each test, which restores the real timers.
beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

function safeQuit() {
  const steps = {
    prepare: vi.fn(),
    shutdown: vi.fn(async () => {}),
    finish: vi.fn(),
    reportFailure: vi.fn(),
  };
  return { ...steps, coordinator: new SafeQuitCoordinator(steps) };
}

it("acts on the first request only, and tries every two seconds until all has stopped", async () => {
  const { coordinator, prepare, shutdown, finish, reportFailure } = safeQuit();
  shutdown.mockRejectedValueOnce("busy").mockRejectedValueOnce("still busy");
  coordinator.request("update");
  coordinator.request("quit");
  expect(prepare).toHaveBeenCalledOnce();

  // Shutdown is tried at 0, 2000 and 4000 ms. At 3999 two attempts have failed; the next
  // millisecond brings the third, which succeeds and finishes with "update", the first request's
  // reason.
  await vi.advanceTimersByTimeAsync(3999);
  expect(reportFailure.mock.calls).toEqual([["busy"], ["still busy"]]);
  expect(finish).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(finish.mock.calls).toEqual([["update"]]);
  expect(vi.getTimerCount()).toBe(0);
});

it("quits plainly when the update refuses to install", async () => {
  const log = loggedErrors();
  const { coordinator, finish } = safeQuit();
  finish.mockImplementationOnce(() => {
    throw new Error("No update restart was approved.");
  });
  coordinator.request("update");
  // Ten seconds leave room for several retries, yet finish is called just twice: the failed
  // update, then a plain quit.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(finish.mock.calls).toEqual([["update"], ["quit"]]);
  expect(log).toEqual([expect.stringContaining("No update restart was approved.")]);
});
