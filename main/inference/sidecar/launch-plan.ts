/*
 * Works out how and where to launch the sidecar, and prepares the folders on the way. `planLaunch`
 * joins the command for a packaged or a development run with a socket path and the two data roots.
 * `sanitizedSidecarEnvironment` supplies the variables separately, when the process is spawned.
 * Planning touches the disk and can throw, so a plan that comes back has its folders in place.
 */
import { randomBytes } from "node:crypto";
import { existsSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { app } from "#desktop";
import { resourcePath } from "../../frame/application-paths";
import { activeLibraryRootAbs } from "../../library/storage-root";
import { modelRootAbs } from "../../models/store/store-paths";
import {
  onboardingTestRuntimeEnvironment,
  onboardingTestSocketPath,
} from "../../storage/isolated-profile";
import {
  ensurePrivateFolder,
  sanitizedEnvironment,
  socketFolderPath,
} from "../helper-surroundings";

/** Everything about one launch that depends on the installation and the settings. */
export interface LaunchPlan {
  command: string;
  /** What stands before the sidecar's own arguments. */
  leadingArgs: string[];
  cwd: string;
  /**
   * Drawn anew for each plan unless an isolated test profile sets it, so a plan stands for one
   * launch.
   */
  socketPath: string;
  modelsRoot: string;
  libraryRoot: string;
}

/** The sidecar never reaches a model hub: it loads only from the model root that it is told. */
const FIXED_VARIABLES = {
  HF_DATASETS_OFFLINE: "1",
  HF_HUB_DISABLE_XET: "1",
  HF_HUB_OFFLINE: "1",
  PYTHONUTF8: "1",
  PYTHONUNBUFFERED: "1",
  TOKENIZERS_PARALLELISM: "false",
  TRANSFORMERS_OFFLINE: "1",
};

export function planLaunch(): LaunchPlan {
  const plan = {
    ...runtimeCommand(),
    socketPath: createSocketPath(),
    modelsRoot: modelRootAbs(),
    libraryRoot: activeLibraryRootAbs(),
  };
  // Both roots must exist before the sidecar is told of them. With `recursive`, a folder that is
  // already there is no error.
  for (const root of [plan.modelsRoot, plan.libraryRoot]) mkdirSync(root, { recursive: true });
  return plan;
}

/**
 * Later spreads win, so the fixed variables come last: `HF_HUB_OFFLINE=0` in the user's shell
 * still becomes "1".
 */
export function sanitizedSidecarEnvironment(source = process.env): NodeJS.ProcessEnv {
  return {
    ...sanitizedEnvironment(source),
    ...onboardingTestRuntimeEnvironment(),
    ...FIXED_VARIABLES,
  };
}

export function ensurePrivateRuntimeDirectory(path: string) {
  return ensureSidecarFolder(path, "runtime", "");
}

/**
 * A packaged app runs the bundled executable in a private folder under the user data. In
 * development the Python of the virtual environment runs the module from the source folder.
 */
function runtimeCommand() {
  if (app.isPackaged) {
    const cwd = ensurePrivateRuntimeDirectory(join(app.getPath("userData"), "sidecar-runtime"));
    return { command: resourcePath("sidecar", "tolmira-sidecar"), leadingArgs: [], cwd };
  }
  const cwd = join(app.getAppPath(), "sidecar");
  const command = join(cwd, ".venv", "bin", "python");
  // Asked beforehand, so that a fresh checkout is told the setup command instead of failing at the
  // spawn.
  if (!existsSync(command)) {
    throw new Error(`Sidecar Python is missing at ${command}. Run "npm run setup:sidecar".`);
  }
  return { command, leadingArgs: ["-m", "tolmira_sidecar"], cwd };
}

/**
 * Sixteen random bytes give 32 hex digits, so the name has 40 characters with prefix and ending.
 * Systems limit socket paths to roughly a hundred bytes, so a longer name could fail to bind. The
 * worker's pid path is derived from the `.sock` ending.
 */
function createSocketPath() {
  const isolated = onboardingTestSocketPath();
  if (isolated !== null) return isolated;
  const folder = socketFolderPath();
  ensureSidecarFolder(folder, "socket", `: ${folder}`);
  return join(folder, `sc-${randomBytes(16).toString("hex")}.sock`);
}

function ensureSidecarFolder(path: string, purpose: "runtime" | "socket", detail: string) {
  return ensurePrivateFolder(path, {
    notAFolder: `Unsafe sidecar ${purpose} directory${detail}`,
    wrongOwner: `Sidecar ${purpose} directory has the wrong owner${detail}`,
  });
}
