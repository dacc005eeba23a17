import { act } from "@testing-library/react";
import { vi } from "vitest";

/** Fakes only the timers that pages set, so that answers and renders still come by themselves. */
export function stopTime() {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
}

/** Moves the stopped clock, and lets the requests that fall due be answered and drawn. */
export async function passTime(milliseconds = 0) {
  await act(() => vi.advanceTimersByTimeAsync(milliseconds));
  await act(() => new Promise((resolve) => setImmediate(resolve)));
}
