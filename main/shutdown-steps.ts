interface ShutdownState {
  inferenceInitialized: boolean;
  serverBound: boolean;
}

export interface ShutdownDependencies {
  quiesceServer(): Promise<void>;
  shutdownExports(): Promise<unknown>;
  shutdownDownloads(): Promise<void>;
  shutdownInference(): Promise<void>;
  stopLiveInference(): Promise<unknown>;
  stopSidecar(): Promise<void>;
  hasDatabaseHandle(): boolean;
  closeDatabase(): Promise<void>;
  disableRenderer(): void;
  closeServer(): Promise<void>;
}

/**
 * One attempt to stop everything, which rejects with its first failure. Every service is told to
 * stop, whatever the others did. Database, windows and server close only when all have stopped:
 * a service that still runs may yet have something to save.
 */
export async function shutdownApplicationServices(
  { inferenceInitialized, serverBound }: ShutdownState,
  steps: ShutdownDependencies,
) {
  const failures: Error[] = [];
  async function attempt(step: () => unknown) {
    try {
      await step();
    } catch (cause) {
      failures.push(
        cause instanceof Error ? cause : new Error("Application shutdown failed", { cause }),
      );
    }
  }

  if (serverBound) await attempt(steps.quiesceServer);
  await attempt(steps.shutdownExports);
  await attempt(steps.shutdownDownloads);
  if (inferenceInitialized) await attempt(steps.shutdownInference);
  await attempt(steps.stopLiveInference);
  await attempt(steps.stopSidecar);

  if (failures.length === 0 && steps.hasDatabaseHandle()) await attempt(steps.closeDatabase);
  if (failures.length === 0 && serverBound) {
    steps.disableRenderer();
    await attempt(steps.closeServer);
  }
  if (failures[0]) throw failures[0];
}
