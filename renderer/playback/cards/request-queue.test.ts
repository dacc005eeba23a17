/*
 * Checks the queue with two places and five requests whose promises the test settles by hand, so
 * that it decides when a place comes free.
 */
import { expect, it } from "vitest";
import { RequestQueue } from "./request-queue";

it("keeps to its limit, skips what was aborted while waiting, and frees a failed one's place", async () => {
  const queue = new RequestQueue(2);
  const sent = new Map<string, { resolve(value: unknown): void; reject(error: Error): void }>();
  const scrolledAway = new AbortController();
  const outcomes = ["a", "b", "gone", "c", "d"].map((name) =>
    queue
      .run(
        () => new Promise((resolve, reject) => sent.set(name, { resolve, reject })),
        name === "gone" ? scrolledAway.signal : new AbortController().signal,
      )
      .catch((error) => error.name),
  );
  scrolledAway.abort();
  // Both places are taken, so the other three wait unsent.
  expect([...sent.keys()]).toEqual(["a", "b"]);
  // The failure passes its place to "gone", which throws before sending and hands it on to "c".
  // "b" still holds the other place, so "d" stays waiting.
  sent.get("a")?.reject(new TypeError("broken off"));
  await expect.poll(() => [...sent.keys()]).toEqual(["a", "b", "c"]);
  expect([await outcomes[0], await outcomes[2]]).toEqual(["TypeError", "AbortError"]);
});
