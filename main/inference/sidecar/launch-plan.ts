import { randomBytes } from "node:crypto";
import { chmodSync, existsSync, lstatSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { app } from "#desktop";
import { resourcePath } from "../../frame/application-paths";
import { activeLibraryRootAbs } from "../../library/storage-root";
import { modelRootAbs } from "../../models/store/store-paths";
import {
  onboardingTestRuntimeEnvironment,
  onboardingTestSocketPath,
} from "../../storage/isolated-profile";

/** Everything about one launch that depends on the installation and the settings. */
export interface LaunchPlan {
  command: string;
  /** What stands before the sidecar's own arguments. */
  leadingArgs: string[];
  cwd: string;
  socketPath: string;
  modelsRoot: string;
  libraryRoot: string;
}

const PASSED_VARIABLES = [
  "HOME",
  "LANG",
  "LC_ALL",
  "LC_CTYPE",
  "PATH",
  "SSL_CERT_DIR",
  "SSL_CERT_FILE",
  "SYSTEM_VERSION_COMPAT",
  "TMPDIR",
];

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
  for (const root of [plan.modelsRoot, plan.libraryRoot]) mkdirSync(root, { recursive: true });
  return plan;
}

export function sanitizedSidecarEnvironment(source = process.env): NodeJS.ProcessEnv {
  const passed = Object.entries(source).filter(([name]) => PASSED_VARIABLES.includes(name));
  return {
    ...Object.fromEntries(passed),
    ...onboardingTestRuntimeEnvironment(),
    ...FIXED_VARIABLES,
  };
}

export function ensurePrivateRuntimeDirectory(path: string) {
  return ensurePrivateFolder(path, "runtime", "");
}

function runtimeCommand() {
  if (app.isPackaged) {
    const cwd = ensurePrivateRuntimeDirectory(join(app.getPath("userData"), "sidecar-runtime"));
    return { command: resourcePath("sidecar", "tolmira-sidecar"), leadingArgs: [], cwd };
  }
  const cwd = join(app.getAppPath(), "sidecar");
  const command = join(cwd, ".venv", "bin", "python");
  if (!existsSync(command)) {
    throw new Error(`Sidecar Python is missing at ${command}. Run "npm run setup:sidecar".`);
  }
  return { command, leadingArgs: ["-m", "tolmira_sidecar"], cwd };
}

function createSocketPath() {
  const isolated = onboardingTestSocketPath();
  if (isolated !== null) return isolated;
  // Not under TMPDIR: on a Mac that alone takes half of the length a socket's path may have.
  const folder = `/tmp/tolmira-${process.getuid?.()}`;
  ensurePrivateFolder(folder, "socket", `: ${folder}`);
  return join(folder, `sc-${randomBytes(16).toString("hex")}.sock`);
}

function ensurePrivateFolder(path: string, purpose: "runtime" | "socket", detail: string) {
  // Whatever else stands there is judged below, a dangling link included.
  if (!lstatSync(path, { throwIfNoEntry: false }))
    mkdirSync(path, { recursive: true, mode: 0o700 });
  const stats = lstatSync(path);
  if (!stats.isDirectory()) throw new Error(`Unsafe sidecar ${purpose} directory${detail}`);
  if (stats.uid !== process.getuid?.()) {
    throw new Error(`Sidecar ${purpose} directory has the wrong owner${detail}`);
  }
  chmodSync(path, 0o700);
  return path;
}
