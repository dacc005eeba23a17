import { readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { productName, version } from "../../../package.json";
import type { PathName } from "../shell";
import { switches } from "./switches";

// The launchers set these. Only those of a development run name a checkout.
const executable = process.env.TOLMIRA_EXECUTABLE && resolve(process.env.TOLMIRA_EXECUTABLE);
const resourcesPath = resolve(process.env.TOLMIRA_RESOURCES ?? "resources");
const checkout = executable === undefined ? process.cwd() : process.env.TOLMIRA_CHECKOUT;

export const installation = {
  name: productName,
  isPackaged: checkout === undefined,
  version: checkout === undefined ? bundledVersion() : version,
  resourcesPath,
  appPath: checkout === undefined ? join(resourcesPath, "app") : resolve(checkout),
};

/** As under Electron, the bundle's own manifest says which version it is. */
function bundledVersion(): string {
  return JSON.parse(readFileSync(join(resourcesPath, "app/package.json"), "utf8")).version;
}

const chosenPaths = new Map<PathName, string>();

export function setPath(name: PathName, path: string) {
  chosenPaths.set(name, path);
}

export function getPath(name: PathName): string {
  return chosenPaths.get(name) ?? DEFAULT_PATHS[name]();
}

/** False for a profile of its own, such as a test's, which must leave no trace elsewhere. */
export function usesDefaultProfile() {
  return !chosenPaths.has("userData") && switches.userDataDir === undefined;
}

const DEFAULT_PATHS: Record<PathName, () => string> = {
  home: homedir,
  appData: () =>
    process.platform === "darwin"
      ? join(getPath("home"), "Library", "Application Support")
      : process.env.XDG_CONFIG_HOME || join(getPath("home"), ".config"),
  userData: () => resolve(switches.userDataDir ?? join(getPath("appData"), installation.name)),
  sessionData: () => getPath("userData"),
  downloads: () => join(getPath("home"), "Downloads"),
  exe: () => executable ?? process.execPath,
};
