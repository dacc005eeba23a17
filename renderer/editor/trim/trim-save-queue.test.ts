/*
 * Drives the save queue against a fake host whose answers the test gives by hand. That holds a
 * save open while further edits, refreshes or retries arrive, and the trims sent and the states
 * reported are then compared as whole lists.
 */
import { expect, it } from "vitest";
import type { VariationTrim } from "../../../shared/kinds/generated-audio-views";
import { TrimSaveQueue } from "./trim-save-queue";

const trim = (startFrame: number) => ({ startFrame, endFrame: 100 });
/**
 * The start frames differ, so each trim can be told apart in the lists. `STORED` is the one the
 * queue starts from.
 */
const [STORED, A, B, C] = [trim(0), trim(1), trim(2), trim(3)];

function queueOnSlowHost() {
  const sent: VariationTrim[] = [];
  const states: string[] = [];
  // Each save replaces this, so an answer goes to the latest one.
  let settle = (_stored: boolean) => {};
  const save = (trim: VariationTrim) =>
    new Promise<void>((resolve, reject) => {
      sent.push(trim);
      settle = (stored) => (stored ? resolve() : reject(new Error("No")));
    });
  const queue = new TrimSaveQueue(STORED, save, (state) => states.push(state));
  async function answer(stored: boolean) {
    settle(stored);
    // A timer runs after the pending promise callbacks, so the queue has reacted, and may have
    // sent its next save, before the test goes on.
    await new Promise((resolve) => setTimeout(resolve));
  }
  return { queue, sent, states, answer };
}

it("makes one further save of the edits that come while one is out", async () => {
  const { queue, sent, states, answer } = queueOnSlowHost();
  // A goes out at once and C after the first answer. B is never sent, yet its promise still
  // resolves to true.
  const results = [A, B, C].map((trim) => queue.enqueue(trim));
  await answer(true);
  await answer(true);
  expect(await Promise.all(results)).toEqual([true, true, true]);
  expect([sent, states]).toEqual([
    [A, C],
    ["saving", "saved"],
  ]);
});

it("keeps an edit whose save failed, against a refresh too, until it is sent again", async () => {
  const { queue, sent, states, answer } = queueOnSlowHost();
  // A failed save resolves to false instead of rejecting.
  const result = queue.enqueue(A);
  await answer(false);
  expect([await result, queue.reconcilePersisted(B), queue.desiredTrim()]).toEqual([
    false,
    false,
    A,
  ]);
  void queue.retry();
  await answer(false);
  // The host may hold A by now, so even the old trim has to be sent.
  const reset = queue.enqueue(STORED);
  await answer(true);
  expect([await reset, sent, states]).toEqual([
    true,
    [A, A, STORED],
    ["saving", "error", "saving", "error", "saving", "saved"],
  ]);
});

it("overlooks the failure of a save that the host has reported as stored", async () => {
  const { queue, states, answer } = queueOnSlowHost();
  void queue.enqueue(A);
  // The report arrives while the save is still out, so the later rejection adds no error state.
  queue.reconcilePersisted(A);
  await answer(false);
  expect(states).toEqual(["saving", "saved"]);
});

it("keeps an edit back to the stored trim when the save before it is reported", async () => {
  const { queue, sent, answer } = queueOnSlowHost();
  void queue.enqueue(A);
  void queue.enqueue(STORED);
  // The report matches the save under way but not the newest edit, so it is not adopted and
  // `STORED` still goes out.
  expect(queue.reconcilePersisted(A)).toBe(false);
  await answer(true);
  expect(sent).toEqual([A, STORED]);
});

it("adopts a trim that was changed elsewhere", () => {
  const { queue, sent, states } = queueOnSlowHost();
  // Nothing is waiting here, so the reported trim becomes the desired one without a save or a
  // state change.
  expect([queue.reconcilePersisted(B), queue.desiredTrim(), sent, states]).toEqual([
    true,
    B,
    [],
    [],
  ]);
});
