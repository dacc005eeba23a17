import { act, renderHook } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { usePolledAnswer } from "./polling";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function openPoll() {
  const questions: { answer(value: { busy: boolean }): void; fail(error: Error): void }[] = [];
  const ask = () =>
    new Promise<{ busy: boolean }>((answer, fail) => void questions.push({ answer, fail }));
  const rendered = vi.fn();
  const { result, rerender } = renderHook((paused: boolean = false) => {
    rendered();
    return usePolledAnswer(ask, {
      everyMs: 1000,
      paused,
      describeFailure: String,
    });
  });
  return { questions, rendered, result, rerender };
}

const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

it("never overlaps, renders nothing for an unchanged answer, and rests when told to", async () => {
  const { questions, rendered, rerender } = openPoll();
  await pass(5000);
  expect(questions).toHaveLength(1);

  await act(async () => questions[0]?.answer({ busy: true }));
  rendered.mockClear();
  await pass(1000);
  await act(async () => questions[1]?.answer({ busy: true }));
  expect(rendered).not.toHaveBeenCalled();

  await pass(1000);
  await act(async () => questions[2]?.answer({ busy: false }));
  rerender(true);
  await pass(5000);
  expect(questions).toHaveLength(3);
});

it("drops an answer that a change has overtaken, and keeps the last one through a failure", async () => {
  const { questions, result } = openPoll();
  act(() => result.current.accept({ busy: true }));
  await act(async () => questions[0]?.answer({ busy: false }));
  await pass(1000);
  await act(async () => questions[1]?.fail(new Error("away")));
  expect(result.current).toMatchObject({ answer: { busy: true }, error: "Error: away" });
});
