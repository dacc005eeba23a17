import { spawn } from "node:child_process";
import { once } from "node:events";
import { isRecord } from "../../shared/guards";
import { readPrivateJson, writePrivateJson } from "./private-files";

// An AI client gives its helper almost no environment. An application started with that would have
// no display and no key store, so each run leaves word of how it was started. Never a secret.

interface DesktopLaunch {
  command: string;
  args: string[];
  cwd?: string;
}

const FILE_NAME = "launch.json";
const MAX_BYTES = 65_536;
const DATA_FOLDER_SWITCH = "--user-data-dir=";

const REMEMBERED_VARIABLES = [
  "PATH",
  "DISPLAY",
  "WAYLAND_DISPLAY",
  "XAUTHORITY",
  "XDG_RUNTIME_DIR",
  "XDG_CONFIG_HOME",
  "DBUS_SESSION_BUS_ADDRESS",
  "TOLMIRA_BROWSER",
  "TOLMIRA_MACHINE_PROFILE",
  "TOLMIRA_MODEL_HUB_URL",
  "TOLMIRA_STABILITY_URL",
  "TOLMIRA_GEMINI_URL",
  "TOLMIRA_UPDATE_FEED_URL",
  "TOLMIRA_UPDATE_PUBLIC_KEY",
  "TOLMIRA_FEEDBACK_URL",
  "TOLMIRA_ANALYTICS_ORIGIN",
];

type Start = Pick<NodeJS.Process, "argv" | "env">;

export function desktopLaunch(
  executable: string,
  appPath: string,
  packaged: boolean,
): DesktopLaunch {
  if (packaged) return { command: executable, args: [] };
  return { command: executable, args: [appPath, "--mcp-launch"], cwd: appPath };
}

export function rememberLaunch(
  directory: string,
  userData: string,
  { argv, env }: Start = process,
) {
  // The switch may have named its folder from a working folder that the helper doesn't have.
  const args = rememberedSwitches(argv).map((name) =>
    name.startsWith(DATA_FOLDER_SWITCH) ? DATA_FOLDER_SWITCH + userData : name,
  );
  writePrivateJson(directory, FILE_NAME, { args, env: rememberedVariables(env) });
}

/** Starts the application as it last ran, and lets go of it. */
export async function launchDesktop(directory: string, { command, args, cwd }: DesktopLaunch) {
  const { switches, env } = lastLaunch(directory);
  const child = spawn(command, [...args, ...switches], {
    cwd,
    env,
    detached: true,
    stdio: "ignore",
  });
  await once(child, "spawn");
  child.unref();
}

export function lastLaunch(directory: string, helper: Start = process) {
  const { ELECTRON_RUN_AS_NODE: _bareScript, NODE_OPTIONS: _options, ...own } = helper.env;
  const last = readPrivateJson(directory, FILE_NAME, MAX_BYTES);
  if (!isRecord(last) || !Array.isArray(last.args) || !isRecord(last.env)) {
    return {
      switches: helper.argv.filter((name) => name.startsWith(DATA_FOLDER_SWITCH)),
      env: own,
    };
  }
  const remembered = rememberedVariables(last.env);
  return {
    switches: rememberedSwitches(last.args.map(String)),
    env: { ...own, ...remembered, ...rememberedVariables(own), PATH: remembered.PATH ?? own.PATH },
  };
}

function rememberedSwitches(args: string[]) {
  return args.filter((name) => name === "--headless" || name.startsWith(DATA_FOLDER_SWITCH));
}

function rememberedVariables(env: Record<string, unknown>): Record<string, string> {
  return Object.fromEntries(
    REMEMBERED_VARIABLES.flatMap((name) => {
      const value = env[name];
      return typeof value === "string" && value !== "" ? [[name, value]] : [];
    }),
  );
}
