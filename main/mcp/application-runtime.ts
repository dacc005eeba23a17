import { app } from "#desktop";
import { dataFolderArguments } from "./client-configurations";
import { mcpExecutableForDesktop } from "./executables";
import { runtimeDirectory } from "./private-files";
import { McpRuntime, type McpRuntimeOptions } from "./runtime";

/** The runtime of this installation and this data folder. */
export function createMcpRuntime(openProject: McpRuntimeOptions["openProject"]) {
  const userData = app.getPath("userData");
  return new McpRuntime({
    directory: runtimeDirectory(userData, app.isPackaged),
    userData,
    command: mcpExecutableForDesktop(app.getPath("exe")),
    args: [
      ...(app.isPackaged ? [] : [app.getAppPath()]),
      "--mcp-stdio",
      ...dataFolderArguments(userData, app.getPath("home")),
    ],
    version: app.getVersion(),
    openProject,
  });
}
