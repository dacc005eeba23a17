import { tmpdir } from "node:os";
import { join } from "node:path";
import { APPLICATION_NAME } from "../frame/application-identity";

/** Texts for the user to copy into the settings of an AI client. */
interface McpClientConfigurations {
  claude: string;
  codex: string;
  generic: string;
}

export function mcpConfigurations(command: string, args: string[]): McpClientConfigurations {
  const env = {
    // A client built on the same shell may pass this on, and the helper would run as a bare script.
    ELECTRON_RUN_AS_NODE: "",
    // The helper finds the application's socket only if both have the same temporary folder.
    TMPDIR: tmpdir(),
  };
  const server = { command, args, env };
  return {
    claude: JSON.stringify({ mcpServers: { tolmira: server } }, null, 2),
    codex: [
      tomlTable("mcp_servers.tolmira", {
        command,
        args,
        startup_timeout_sec: 60,
        tool_timeout_sec: 60,
      }),
      tomlTable("mcp_servers.tolmira.env", env),
    ].join("\n"),
    generic: JSON.stringify(server, null, 2),
  };
}

/** TOML reads texts, numbers and lists of texts as JSON writes them. */
function tomlTable(name: string, values: Record<string, string | number | string[]>) {
  const lines = Object.entries(values).map(([key, value]) => `${key} = ${JSON.stringify(value)}\n`);
  return `[${name}]\n${lines.join("")}`;
}

/** The helper works the data folder out from `HOME` alone. Any other has to be named to it. */
export function dataFolderArguments(userData: string, home: string) {
  const applicationData = process.platform === "darwin" ? "Library/Application Support" : ".config";
  return userData === join(home, applicationData, APPLICATION_NAME)
    ? []
    : [`--user-data-dir=${userData}`];
}
