/** A one-shot timer. Starting it again replaces the earlier start. */
export class Timer {
  #handle: ReturnType<typeof setTimeout> | null = null;

  constructor(private readonly fire: () => void) {}

  get isArmed() {
    return this.#handle !== null;
  }

  start(delayMs: number) {
    this.cancel();
    this.#handle = setTimeout(() => {
      this.#handle = null;
      this.fire();
    }, delayMs);
  }

  cancel() {
    if (this.#handle !== null) clearTimeout(this.#handle);
    this.#handle = null;
  }
}

/** Holds the newest of a run of values, and hands it on when its kind's rule says so. */
export abstract class Emitter<Value extends object> {
  protected readonly timer = new Timer(() => this.emitPending());
  protected lastEmission = Number.NEGATIVE_INFINITY;
  pending: Value | null = null;

  constructor(
    protected readonly intervalMs: number,
    private readonly emit: (value: Value) => void,
  ) {}

  protected abstract arm(): void;

  schedule(value: Value) {
    this.pending = value;
    this.arm();
  }

  flush() {
    this.timer.cancel();
    this.emitPending();
  }

  cancel() {
    this.timer.cancel();
    this.pending = null;
  }

  protected emitPending() {
    const value = this.pending;
    if (!value) return;
    this.pending = null;
    this.lastEmission = performance.now();
    this.emit(value);
  }
}

/** The first value goes at once, then the newest one once per interval. */
export class ThrottledEmitter<Value extends object> extends Emitter<Value> {
  protected arm() {
    if (this.timer.isArmed) return;
    const remainingMs = this.intervalMs - (performance.now() - this.lastEmission);
    if (remainingMs > 0) this.timer.start(remainingMs);
    else this.emitPending();
  }
}

/** The first value opens a window, and the newest one goes when that ends. */
export class IntervalBatcher<Value extends object> extends Emitter<Value> {
  protected arm() {
    if (!this.timer.isArmed) this.timer.start(this.intervalMs);
  }
}

/** The newest value goes once the values have paused. */
export class DebouncedEmitter<Value extends object> extends Emitter<Value> {
  protected arm() {
    this.timer.start(this.intervalMs);
  }
}
