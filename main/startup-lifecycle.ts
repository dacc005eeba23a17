import { deferred } from "./frame/waiting";

export class StartupCancelledError extends Error {
  override name = "StartupCancelledError";

  constructor() {
    super("Application startup was cancelled by shutdown");
  }
}

/** Keeps start-up and shutdown apart: the one ends at a checkpoint before the other begins. */
class ApplicationStartupLifecycle {
  #shutdownRequested = false;
  readonly #shutdownRequest = deferred();
  #startup: Promise<void> | undefined;

  get isShutdownRequested() {
    return this.#shutdownRequested;
  }

  requestShutdown() {
    this.#shutdownRequested = true;
    this.#shutdownRequest.resolve();
  }

  /** For a step that may never end, and that the shutdown can cope with at any moment. */
  async unlessShutdownIsRequested<Result>(step: Promise<Result>) {
    await Promise.race([step, this.#shutdownRequest.promise]);
    this.checkpoint();
    return step;
  }

  checkpoint() {
    if (this.#shutdownRequested) throw new StartupCancelledError();
  }

  /** Runs the start-up once per process. */
  start(operation: () => Promise<void>): Promise<void> {
    if (!this.#startup) {
      this.checkpoint();
      this.#startup = operation();
    }
    return this.#startup;
  }

  async settle() {
    await this.#startup;
  }
}

export const startupLifecycle = new ApplicationStartupLifecycle();
