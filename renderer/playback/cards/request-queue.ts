/** Runs at most `limit` requests at a time, in the order in which they were asked for. */
export class RequestQueue {
  readonly #waiting = new Set<() => void>();
  #free: number;

  constructor(limit: number) {
    this.#free = limit;
  }

  /** A request that is aborted while it waits is never sent. */
  async run<Answer>(request: () => Promise<Answer>, signal: AbortSignal) {
    if (this.#free > 0) this.#free--;
    else await new Promise<void>((takeTurn) => this.#waiting.add(takeTurn));
    try {
      signal.throwIfAborted();
      return await request();
    } finally {
      this.#passOn();
    }
  }

  #passOn() {
    const [next] = this.#waiting;
    if (next) {
      this.#waiting.delete(next);
      next();
    } else {
      this.#free++;
    }
  }
}
