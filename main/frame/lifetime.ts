type Cleanup = () => unknown;

/**
 * What a service has started and must end again. Hand a thing over on the line that starts it;
 * `end` ends everything in reverse order.
 */
export class Lifetime {
  readonly #cleanups = new Set<Cleanup>();

  /** Returns a function that runs the cleanup early. It runs at most once either way. */
  add(cleanup: Cleanup): Cleanup {
    const once = () => (this.#cleanups.delete(once) ? cleanup() : undefined);
    this.#cleanups.add(once);
    return once;
  }

  /** Returns a function that cancels the timer. */
  timeout(callback: () => void, delayMs: number): () => void {
    const timer = setTimeout(() => {
      cancel();
      callback();
    }, delayMs);
    const cancel = this.add(() => clearTimeout(timer));
    return cancel;
  }

  /** Returns a function that stops the timer. */
  interval(callback: () => void, periodMs: number): () => void {
    const timer = setInterval(callback, periodMs);
    return this.add(() => clearInterval(timer));
  }

  /** Ends everything, also after one cleanup failed, and then raises the first failure. */
  async end() {
    const failures: unknown[] = [];
    for (const cleanup of [...this.#cleanups].reverse()) {
      try {
        // Timers and listeners must be gone before the caller's next line, so only promises wait.
        const ending = cleanup();
        if (ending instanceof Promise) await ending;
      } catch (error) {
        failures.push(error);
      }
    }
    if (failures.length > 0) throw failures[0];
  }
}
