import { setImmediate } from "node:timers/promises";

const SLICE_MS = 8;

/**
 * For long runs of small synchronous file calls, which are several times quicker than their
 * promised twins: `if (slices.isOver()) await slices.next()` lets other work in between.
 */
export class TimeSlices {
  // Over from the start: the caller has already had a part of this turn.
  #endsAt = 0;
  #pause: Promise<void> | undefined;

  isOver() {
    return performance.now() >= this.#endsAt;
  }

  next(): Promise<void> {
    this.#pause ??= setImmediate().then(() => {
      this.#endsAt = performance.now() + SLICE_MS;
      this.#pause = undefined;
    });
    return this.#pause;
  }
}
