/**
 * One request in flight and one value waiting, however fast the values come. A queue never retries
 * by itself: what failed waits for the next flush.
 */
export abstract class SendQueue<Value extends object> {
  protected pending: Value | null = null;
  #active: Promise<void> | null = null;

  constructor(private readonly send: (value: Value) => Promise<unknown>) {}

  enqueue(value: Value) {
    this.pending = this.merge(this.pending, value);
  }

  /** What is still to be sent of two values. */
  abstract merge(older: Value | null, newer: Value): Value;

  /** Takes back a value that couldn't be sent. Answers whether the failure ends the drain. */
  protected abstract takeBack(failed: Value): boolean;

  /** Settles when the queue has run empty or a send has failed. */
  flush(): Promise<void> {
    if (this.pending) this.#active ??= this.#drain();
    return this.waitForActive();
  }

  waitForActive(): Promise<void> {
    return this.#active ?? Promise.resolve();
  }

  discardPending() {
    this.pending = null;
  }

  async #drain() {
    // What else is enqueued in this turn goes out with the first request.
    await null;
    try {
      while (this.pending) {
        const value = this.pending;
        this.pending = null;
        try {
          await this.send(value);
        } catch (error) {
          if (this.takeBack(value)) throw error;
        }
      }
    } finally {
      this.#active = null;
    }
  }
}

/** For whole records: a newer one makes the older one, and its failure, irrelevant. */
export class LatestValueSendQueue<Value extends object> extends SendQueue<Value> {
  merge(_: Value | null, newer: Value) {
    return newer;
  }

  protected takeBack(failed: Value) {
    if (this.pending) return false;
    this.pending = failed;
    return true;
  }
}

/** For patches: no field is lost, and none is overwritten by an older value. */
export class MergePatchSendQueue<Fields extends object> extends SendQueue<Partial<Fields>> {
  override enqueue(patch: Partial<Fields>) {
    if (Object.keys(patch).length > 0) super.enqueue(patch);
  }

  merge(older: Partial<Fields> | null, newer: Partial<Fields>) {
    return { ...older, ...newer };
  }

  protected takeBack(failed: Partial<Fields>) {
    this.pending = { ...failed, ...this.pending };
    return true;
  }
}
