// The entry of the executable, which is the desktop application or, started from its second place
// in the bundle, the MCP helper. Each role loads its modules only once it is chosen.
import { app } from "#desktop";
import { errorMessage } from "../shared/errors";
import { loadEngineCode } from "./db/engine-code";
import {
  configureApplicationIdentity,
  configureConnectorIdentity,
} from "./frame/application-identity";
import { desktopExecutableForMcp, mcpExecutableForDesktop } from "./mcp/executables";

const executable = app.getPath("exe");
const desktopExecutable = desktopExecutableForMcp(executable);

if (desktopExecutable) {
  await runConnector(desktopExecutable);
} else if (process.argv.includes("--mcp-stdio")) {
  const helper = mcpExecutableForDesktop(executable);
  refuse(`Tolmira MCP now uses a separate helper. Update the client's command to: ${helper}`);
} else {
  await runApplication();
}

async function runApplication() {
  configureApplicationIdentity();
  if (!app.requestSingleInstanceLock()) return app.quit();
  // The shell and the database's engine get ready while the host's modules load.
  void app.whenReady();
  void loadEngineCode();
  await import("./index");
}

async function runConnector(desktopExecutable: string) {
  try {
    configureConnectorIdentity();
    const { serveMcpConnector } = await import("./mcp/connector");
    await serveMcpConnector({ desktopExecutable });
    app.exit(0);
  } catch (error) {
    refuse(errorMessage(error, "Tolmira MCP connection failed"));
  }
}

function refuse(message: string) {
  console.error(message);
  app.exit(1);
}
