import { reportDiagnosticError } from "./frame/diagnostics";

export const SHUTDOWN_RETRY_MS = 2000;

/** How the process ends: plainly, or by installing a downloaded update. */
export type SafeQuitPurpose = "quit" | "update";

interface SafeQuitDependencies {
  prepare(): void;
  shutdown(): Promise<void>;
  finish(purpose: SafeQuitPurpose): void;
  reportFailure(error: unknown): void;
}

/** Ends the process only after a shutdown has succeeded, however many attempts that takes. */
export class SafeQuitCoordinator {
  #pending = false;

  constructor(private readonly dependencies: SafeQuitDependencies) {}

  /** Only the first request counts. */
  request(purpose: SafeQuitPurpose) {
    if (this.#pending) return;
    this.#pending = true;
    this.dependencies.prepare();
    this.#attempt(purpose);
  }

  #attempt(purpose: SafeQuitPurpose) {
    this.dependencies
      .shutdown()
      .then(() => this.#finish(purpose))
      .catch((error) => {
        setTimeout(() => this.#attempt(purpose), SHUTDOWN_RETRY_MS);
        this.dependencies.reportFailure(error);
      });
  }

  #finish(purpose: SafeQuitPurpose) {
    try {
      this.dependencies.finish(purpose);
    } catch (error) {
      if (purpose === "quit") throw error;
      // Windows and database are gone by now: asking the updater again would leave a ghost.
      reportDiagnosticError("Installing the update", error);
      this.dependencies.finish("quit");
    }
  }
}
