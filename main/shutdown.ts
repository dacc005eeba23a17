/*
 * Ends the application: marks the shutdown as begun, flushes the instrument windows, then hands
 * `steps` to `shutdownApplicationServices`, which sets their order and what a failure holds back.
 * What is still to be stopped is read from `running`, where some steps clear their entry once they
 * succeed. `shutdownUntilSafe` repeats single attempts with a pause in between.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { clearProjectImageSelections } from "./collections/projects/image-selections";
import { closeDatabase, hasDatabaseHandle } from "./db/database";
import { loadedExporters } from "./exports/exporters";
import { applicationState } from "./frame/application-state";
import { reportDiagnosticError } from "./frame/diagnostics";
import { destroyAllTrustedRenderers } from "./frame/trusted-renderers";
import { beginInferenceShutdown, shutdownInferenceService } from "./inference/generate-service";
import { cancelSidecarStart, stopSidecar } from "./inference/sidecar/supervisor";
import { instrumentServices } from "./instruments/instrument-services";
import { shutdownModelDownloads } from "./models/downloads/download-manager";
import { forgetMenuStates } from "./native/menu-state";
import { running } from "./running-services";
import { SHUTDOWN_RETRY_MS } from "./safe-quit";
import { type ShutdownDependencies, shutdownApplicationServices } from "./shutdown-steps";
import { startupLifecycle } from "./startup-lifecycle";
import { libraryStorageLocation } from "./upkeep/library-location";
import { modelStorageLocation } from "./upkeep/model-location";
import { onboarding } from "./upkeep/onboarding";
import { secondaryWindows } from "./windows/secondary-windows";

/** Closes every door at once. From here on the application only ends. */
export function prepareShutdown() {
  // Every attempt passes through here, but only the first call does anything.
  if (applicationState.applicationShuttingDown) return;
  applicationState.applicationShuttingDown = true;
  startupLifecycle.requestShutdown();
  running.mcpRuntime?.quiesce();
  instrumentServices.loaded?.liveEngine.beginLiveInferenceClose();
}

/** One attempt. After a failure it can be called again, and skips what has stopped. */
export async function shutdownApplication() {
  prepareShutdown();
  for (const exporter of loadedExporters()) exporter.beginShutdown();
  await flushRenderersBeforeShutdownBestEffort();
  // Both flags are read anew for each attempt. If inference stopped but an export failed, the next
  // attempt has `inferenceInitialized` false and leaves that step out, while `serverBound` is
  // still true.
  await shutdownApplicationServices(
    { inferenceInitialized: !!running.inferenceInitialized, serverBound: !!running.localServer },
    steps,
  );
  // Reached only after a complete attempt, so a failed one leaves the diagnostics running.
  await running.runtimeDiagnostics?.stop();
}

/** Tries for as long as it takes, and reports each failed attempt under `context`. */
export async function shutdownUntilSafe(context: string) {
  for (;;) {
    try {
      // Without this `await` a rejection would go straight to the caller, past the `catch`, and
      // nothing would be retried.
      return await shutdownApplication();
    } catch (error) {
      reportDiagnosticError(context, error);
      await sleep(SHUTDOWN_RETRY_MS);
    }
  }
}

const steps: ShutdownDependencies = {
  async quiesceServer() {
    running.mcpRuntime?.quiesce();
    beginInferenceShutdown();
    // A status request may be waiting for the sidecar to start, which can take minutes.
    cancelSidecarStart();
    await running.localServer?.quiesce();
  },

  // `map` calls each `shutdown` before any is waited for, so the exporters stop side by side.
  shutdownExports: () => Promise.all(loadedExporters().map((exporter) => exporter.shutdown())),

  async shutdownDownloads() {
    await running.mcpRuntime?.close();
    await running.appUpdater?.stop();
    await modelStorageLocation.waitForRelocation();
    await libraryStorageLocation.waitForRelocation();
    await onboarding.shutdown();
    await shutdownModelDownloads();
  },

  async shutdownInference() {
    await shutdownInferenceService();
    // Cleared only after the service has stopped: a rejection above leaves it true, and the next
    // attempt tries again.
    running.inferenceInitialized = false;
  },

  stopLiveInference: async () => instrumentServices.loaded?.liveEngine.emergencyStopLiveInference(),
  stopSidecar,
  hasDatabaseHandle,

  async closeDatabase() {
    await running.stopNativeNotifications?.();
    // Forgotten before the database closes, so that a failure there doesn't make the next attempt
    // stop the notifications twice.
    running.stopNativeNotifications = undefined;
    await closeDatabase();
  },

  // Synchronous and called outside `attempt`, so an error thrown here rejects the whole attempt at
  // once, before the server closes.
  disableRenderer() {
    clearProjectImageSelections();
    applicationState.applicationRendererUrl = null;
    applicationState.mainWindow = null;
    instrumentServices.loaded?.forgetInstrumentWindows();
    secondaryWindows.destroyAll();
    forgetMenuStates();
    destroyAllTrustedRenderers();
  },

  async closeServer() {
    await running.localServer?.close();
    running.localServer = undefined;
  },
};

async function flushRenderersBeforeShutdownBestEffort() {
  for (const { title, flush } of instrumentServices.loaded?.openInstrumentWindows() ?? []) {
    // Caught for each window, so that one failed flush keeps neither the next window nor the
    // shutdown from going on.
    await flush().catch((error) =>
      reportDiagnosticError(`Flushing ${title} before application shutdown`, error),
    );
  }
}
