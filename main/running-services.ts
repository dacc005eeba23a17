import type { RuntimeDiagnostics } from "./frame/native-diagnostics/runtime-diagnostics";
import type { LocalApiServer } from "./frame/server";
import type { McpRuntime } from "./mcp/runtime";
import type { UpdateController } from "./services/updates/update-controller";

interface RunningServices {
  runtimeDiagnostics?: RuntimeDiagnostics;
  appUpdater?: UpdateController;
  stopNativeNotifications?: () => Promise<void>;
  inferenceInitialized?: boolean;
  mcpRuntime?: McpRuntime;
  localServer?: LocalApiServer;
}

/**
 * What start-up has started so far. Shutdown takes out what it has stopped, so that it can begin
 * at any point of a start and go on after a failed attempt.
 */
export const running: RunningServices = {};
