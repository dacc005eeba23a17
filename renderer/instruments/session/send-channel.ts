import { type Emitter, Timer } from "./emitters";
import { LatestValueSendQueue, type SendQueue } from "./send-queues";

interface SendChannelOptions<Value extends object> {
  /** Decides when a value leaves. */
  timing: new (
    intervalMs: number,
    emit: (value: Value) => void,
  ) => Emitter<Value>;
  intervalMs: number;
  /** Decides what is sent of several values. */
  queue?: new (
    send: (value: Value) => Promise<unknown>,
  ) => SendQueue<Value>;
  send(value: Value): Promise<unknown>;
  /** With null once all has gone through. */
  onOutcome(error: unknown): void;
  /** Without it, a value that failed waits for the next one or for a flush. */
  retryMs?: number;
}

/** An emitter in front of a queue: the way of a value from a gesture to the host. */
export class SendChannel<Value extends object> {
  readonly #queue: SendQueue<Value>;
  readonly #emitter: Emitter<Value>;
  readonly #retry = new Timer(() => this.#drain());
  #isCancelled = false;

  constructor(private readonly options: SendChannelOptions<Value>) {
    this.#queue = new (options.queue ?? LatestValueSendQueue)(options.send);
    this.#emitter = new options.timing(options.intervalMs, (value) => {
      this.#queue.enqueue(value);
      this.#drain();
    });
  }

  schedule(value: Value) {
    this.#isCancelled = false;
    this.#emitter.schedule(this.#queue.merge(this.#emitter.pending, value));
  }

  sendNow(value: Value) {
    this.schedule(value);
    this.#emitter.flush();
  }

  /** Sends what waits, and hands a failure to the caller too. */
  flush() {
    this.#emitter.flush();
    this.#drain();
    return this.#queue.waitForActive();
  }

  /** Drops what waits. Fulfils once the request in flight has ended, well or not. */
  async cancel() {
    this.#isCancelled = true;
    this.#emitter.cancel();
    this.#retry.cancel();
    this.#queue.discardPending();
    await this.#queue.waitForActive().catch(() => {
      if (this.#isCancelled) this.#queue.discardPending();
    });
  }

  #drain() {
    this.#retry.cancel();
    const { onOutcome, retryMs } = this.options;
    this.#queue.flush().then(
      () => onOutcome(null),
      (error) => {
        if (this.#isCancelled) return;
        onOutcome(error);
        if (retryMs) this.#retry.start(retryMs);
      },
    );
  }
}
