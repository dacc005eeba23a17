/*
 * Checks what the queues send after a failure, and when the emitters hand a value on, using tables
 * of cases.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { DebouncedEmitter, IntervalBatcher, ThrottledEmitter } from "./emitters";
import { LatestValueSendQueue, MergePatchSendQueue } from "./send-queues";

type Patch = { a?: number; b?: number };

// In the third case {a: 1} fails while {b: 2} waits, so the next request carries both; in the
// fourth the newer a: 3 wins over the failed 1.
it.each([
  { Queue: LatestValueSendQueue, meanwhile: null, rejects: true, next: { a: 1 } },
  { Queue: LatestValueSendQueue, meanwhile: { b: 2 }, rejects: false, next: { b: 2 } },
  { Queue: MergePatchSendQueue, meanwhile: { b: 2 }, rejects: true, next: { a: 1, b: 2 } },
  { Queue: MergePatchSendQueue, meanwhile: { a: 3 }, rejects: true, next: { a: 3 } },
])("$Queue.name sends $next when a request fails while $meanwhile waits", async (expected) => {
  const sent: Patch[] = [];
  const Queue = expected.Queue as typeof LatestValueSendQueue;
  const queue: LatestValueSendQueue<Patch> = new Queue(async (patch: Patch) => {
    // `push` returns the new length, so the first request fails and later ones succeed.
    if (sent.push(patch) > 1) return;
    if (expected.meanwhile) queue.enqueue(expected.meanwhile);
    throw new Error("Refused");
  });
  queue.enqueue({ a: 1 });
  // `allSettled` keeps an expected rejection from ending the test before the second flush.
  const [first] = await Promise.allSettled([queue.flush()]);
  await queue.flush();
  expect([first.status === "rejected", sent]).toEqual([
    expected.rejects,
    [{ a: 1 }, expected.next],
  ]);
});

it.each([
  { Emitter: ThrottledEmitter, emitted: ["0 at 0", "50 at 100"] },
  { Emitter: IntervalBatcher, emitted: ["50 at 100"] },
  { Emitter: DebouncedEmitter, emitted: ["50 at 150"] },
])("$Emitter.name hands on $emitted", ({ Emitter, emitted }) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const seen: string[] = [];
  const emitter = new Emitter<number[]>(100, (value) =>
    seen.push(`${value} at ${performance.now()}`),
  );
  // Values come at 0, 10 and 50 with an interval of 100: throttling emits at 0 and 100, batching
  // at 100, and debouncing at 50 + 100 = 150.
  for (const time of [0, 10, 50]) setTimeout(() => emitter.schedule([time]), time);
  vi.runAllTimers();
  expect(seen).toEqual(emitted);
});
