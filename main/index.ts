// The desktop application: what happens when it is launched, in order.
import { resolve } from "node:path";
import { app, session } from "#desktop";
import { errorMessage } from "../shared/errors";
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
import { migrateLegacyVorelBanksAtStartup } from "./instruments/vorel-banks";
import { registerIpcHandlers } from "./ipc/ipc-handlers";
import { createMcpRuntime } from "./mcp/application-runtime";
import { startNativeNotifications } from "./native/system-notifications";
import { interceptQuitRequests, requestQuitApproval, requestSafeQuit } from "./quit";
import { apiRouters } from "./routes/api-routers";
import { running } from "./running-services";
import { initializeAppTheme } from "./services/app-theme";
import { initializeNotificationSettings } from "./services/notifications";
import { createAppUpdater } from "./services/updates/app-updater";
import { captureUsage, initializeUsageAnalytics } from "./services/usage-analytics";
import { abandonStartup } from "./startup-failure";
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
/** False when an MCP helper launched the application, and nobody may be at the screen. */
const interactive = !process.argv.includes("--mcp-launch");

launch();

function launch() {
  app.on("second-instance", () => reopen("Recreating the main window after relaunch"));
  interceptQuitRequests();
  if (!packaged) installDevelopmentTerminationHandlers(process, requestSafeQuit);

  void app.whenReady().then(() => {
    if (startupLifecycle.isShutdownRequested) return;
    void startupLifecycle.start(() =>
      runApplicationStartup().catch((error) => abandonStartup(error, { interactive })),
    );
    if (!packaged && process.platform === "darwin") {
      applyDevelopmentDockIcon(app.dock, resolve("resources/icons/tolmira-development.png"));
    }
  });
}

/** A quit that is requested meanwhile ends the sequence at its next checkpoint. */
async function runApplicationStartup() {
  startupLifecycle.checkpoint();
  denyPagePermissions();
  initializeFileLogging(app.getPath("userData"));
  running.runtimeDiagnostics = startRuntimeDiagnostics();
  running.appUpdater = createAppUpdater({
    automated: false,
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
  startupLifecycle.checkpoint();
  await initInferenceService({ kinds: REGISTERED_KINDS });
  running.inferenceInitialized = true;
  startupLifecycle.checkpoint();

  const rendererOrigin = !packaged && interactive ? developmentRendererUrl() : undefined;
  running.mcpRuntime = createMcpRuntime(openMcpProject);
  const routers = apiRouters(running.appUpdater, running.mcpRuntime);
  running.localServer = await createServer({ routers, rendererOrigin });
  startupLifecycle.checkpoint();

  applicationState.applicationRendererUrl = rendererOrigin ?? running.localServer.origin;
  registerIpcHandlers(running.localServer.origin);
  void startSidecarInBackground();
  await startupLifecycle.unlessShutdownIsRequested(
    createWindow(applicationState.applicationRendererUrl),
  );
  void captureUsage("app_opened");

  await running.mcpRuntime.initialize();
  startupLifecycle.checkpoint();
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
