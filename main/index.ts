// The desktop application: what happens when it is launched, in order.
import { resolve } from "node:path";
import { app, session } from "#desktop";
import { EDITOR_SPIKE_PATH } from "../shared/editor-spike";
import { errorMessage } from "../shared/errors";
import type { AutomatedRun } from "./automated-run";
import { reconcileTolmiraProjectStorage } from "./collections/projects/storage-repair";
import { initDatabase } from "./db/database";
import {
  applyDevelopmentDockIcon,
  developmentRendererUrl,
  installDevelopmentTerminationHandlers,
} from "./development";
import { applicationState, liveMainWindow } from "./frame/application-state";
import { reportDiagnosticError } from "./frame/diagnostics";
import { initializeFileLogging } from "./frame/logging";
import { startRuntimeDiagnostics } from "./frame/native-diagnostics/runtime-diagnostics";
import { createServer } from "./frame/server";
import { REGISTERED_KINDS } from "./generated-audio/registered-kinds";
import { initInferenceService, whenLibraryIsReady } from "./inference/generate-service";
import { startSidecar } from "./inference/sidecar/supervisor";
import { migrateLegacyVorelBanksAtStartup } from "./instruments/vorel-bank-folders";
import { registerIpcHandlers } from "./ipc/ipc-handlers";
import { followRestoredLibrary } from "./library/stored-job-paths";
import { createMcpRuntime } from "./mcp/application-runtime";
import { startNativeNotifications } from "./native/system-notifications";
import { interceptQuitRequests, requestQuitApproval, requestSafeQuit } from "./quit";
import { apiRouters } from "./routes/api-routers";
import { running } from "./running-services";
import { initializeAppTheme } from "./services/app-theme";
import { initializeNotificationSettings } from "./services/notifications";
import { createAppUpdater } from "./services/updates/app-updater";
import { captureUsage, initializeUsageAnalytics } from "./services/usage-analytics";
import { abandonStartup, type LaunchManner } from "./startup-failure";
import { startupLifecycle } from "./startup-lifecycle";
import { initSettings } from "./storage/settings";
import { reconcileLibraryStorageRelocation } from "./upkeep/library-location";
import { initializeOnboarding, onboardingCompleted } from "./upkeep/onboarding";
import { expectRecordedContent } from "./upkeep/recorded-content";
import { applyAppearance } from "./windows/appearance";
import {
  connectAppUpdater,
  createWindow,
  openMcpProject,
  showMainWindow,
} from "./windows/main-window";

const version = app.getVersion();
const packaged = app.isPackaged;
const launchedByMcp = process.argv.includes("--mcp-launch");

/** A data folder that can't be claimed fails the start-up, which tells the user. */
export function launch(automatedRun?: AutomatedRun, lockFailure?: unknown) {
  const manner = { automatedRun, interactive: !automatedRun && !launchedByMcp };
  app.on("second-instance", () => reopen("Recreating the main window after relaunch"));
  interceptQuitRequests();
  if (!packaged) installDevelopmentTerminationHandlers(process, requestSafeQuit);

  void app.whenReady().then(() => {
    if (startupLifecycle.isShutdownRequested) return;
    void startupLifecycle.start(async () => {
      try {
        if (lockFailure) throw lockFailure;
        await runApplicationStartup(manner);
      } catch (error) {
        await abandonStartup(error, manner);
      }
    });
    if (!packaged && process.platform === "darwin") {
      applyDevelopmentDockIcon(app.dock, resolve("resources/icons/tolmira-development.png"));
    }
  });
}

/** A quit that is requested meanwhile ends the sequence at its next checkpoint. */
async function runApplicationStartup({ automatedRun, interactive }: LaunchManner) {
  startupLifecycle.checkpoint();
  denyPagePermissions();
  initializeFileLogging(app.getPath("userData"));
  running.runtimeDiagnostics = startRuntimeDiagnostics();
  running.appUpdater = createAppUpdater({
    automated: automatedRun !== undefined,
    requestRestart: requestQuitApproval,
    beginRestart: () => requestSafeQuit("update"),
  });
  connectAppUpdater(running.appUpdater);
  console.info(`[app] starting version=${version} packaged=${packaged} arch=${process.arch}`);

  await initSettings();
  startupLifecycle.checkpoint();
  migrateLegacyVorelBanksAtStartup();
  applyAppearance();

  await initDatabase();
  await initializeAppTheme();
  await initializeNotificationSettings();
  running.stopNativeNotifications = await startNativeNotifications({
    isQuitting: () => applicationState.applicationShuttingDown,
    activate: showMainWindow,
  });
  await initializeOnboarding();
  await expectRecordedContent({ isSetUp: onboardingCompleted() });
  await initializeUsageAnalytics({ version, packaged, interactive, onboardingCompleted });
  startupLifecycle.checkpoint();

  await reconcileTolmiraProjectStorage();
  startupLifecycle.checkpoint();
  await reconcileLibraryStorageRelocation();
  await followRestoredLibrary();
  startupLifecycle.checkpoint();
  await initInferenceService({ kinds: REGISTERED_KINDS });
  running.inferenceInitialized = true;
  startupLifecycle.checkpoint();

  const rendererOrigin = !packaged && !launchedByMcp ? developmentRendererUrl() : undefined;
  running.mcpRuntime = createMcpRuntime(openMcpProject);
  const routers = apiRouters(running.appUpdater, running.mcpRuntime);
  const selfTest = await automatedRun?.loadSelfTest();
  running.localServer = await createServer({
    routers: { ...routers, ...selfTest?.routers },
    rendererOrigin,
    servesEditorSpike: selfTest?.pagePath === EDITOR_SPIKE_PATH,
  });
  startupLifecycle.checkpoint();

  const pagesOrigin = rendererOrigin ?? running.localServer.origin;
  applicationState.applicationRendererUrl = pagesOrigin + (selfTest?.pagePath ?? "");
  registerIpcHandlers(running.localServer.origin);
  if (selfTest?.needsSidecar) {
    await startSidecar();
    startupLifecycle.checkpoint();
  }
  await startupLifecycle.unlessShutdownIsRequested(
    createWindow(applicationState.applicationRendererUrl),
  );
  // Only now: starting a process holds this one for a moment, and the page would wait for that.
  if (!selfTest) void startSidecarInBackground();
  void captureUsage("app_opened");

  await running.mcpRuntime.initialize();
  startupLifecycle.checkpoint();
  if (automatedRun && selfTest) {
    return (await import("./automated-run-end")).finishAutomatedRun(automatedRun, selfTest);
  }
  running.appUpdater.start();
  app.on("activate", () => {
    if (!liveMainWindow()) reopen("Recreating the main window");
  });
}

function denyPagePermissions() {
  session.defaultSession.setPermissionCheckHandler(() => false);
  session.defaultSession.setPermissionRequestHandler((_page, _permission, answer) => answer(false));
}

async function startSidecarInBackground() {
  try {
    await whenLibraryIsReady();
    if (!applicationState.applicationShuttingDown) await startSidecar();
  } catch (error) {
    console.warn(`[sidecar] deferred start failed: ${errorMessage(error)}`);
  }
}

function reopen(scope: string) {
  showMainWindow().catch((error) => reportDiagnosticError(scope, error));
}
