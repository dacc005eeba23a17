import { randomBytes } from "node:crypto";
import { lstatSync, mkdirSync, readFileSync, realpathSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { isolatedDataHome, setIsolatedDataHome } from "../frame/data-home";
import { hasErrorCode } from "../frame/error-codes";
import { safeAbsolutePathInside } from "./safe-paths";

// An isolated profile runs the whole host in a private folder, away from the user's own data.
// A folder that isn't what it should be is refused, never repaired.

export interface IsolatedProfilePaths {
  userData: string;
  downloads: string;
}

const PROFILE_NAME = ".tolmira-onboarding-test";
const PROFILE_FOLDERS = ["user-data", "downloads", "storage", "s", "tmp", "cache"];
const MARKER_NAME = ".onboarding-profile";
const MARKER = "Tolmira isolated onboarding test v1\n";
/** A little below what macOS allows a Unix socket. */
const MAX_SOCKET_PATH_BYTES = 100;

function onboardingTestRoot(repositoryRoot: string) {
  return join(realpathSync.native(repositoryRoot), PROFILE_NAME);
}

/** The profile in which a developer tries first-run setup from a clean state. */
export function initializeOnboardingTestProfile(
  root: string,
  repositoryRoot: string,
  packaged: boolean,
): IsolatedProfilePaths {
  if (packaged) throw new Error("Onboarding test profiles are available only in development.");
  if (resolve(root) !== onboardingTestRoot(repositoryRoot)) {
    throw new Error("Unexpected onboarding test location.");
  }
  return initializeAutomatedTestProfile(prepareOnboardingTestRoot(repositoryRoot));
}

export function prepareOnboardingTestRoot(repositoryRoot: string) {
  const root = onboardingTestRoot(repositoryRoot);
  try {
    // Only a folder made here gets the marker, so nobody's own folder is ever adopted.
    mkdirSync(root, { mode: 0o700 });
    writeFileSync(join(root, MARKER_NAME), MARKER, { flag: "wx", mode: 0o600 });
  } catch (error) {
    if (!hasErrorCode(error, "EEXIST")) throw error;
  }
  validateOnboardingTestRoot(root);
  return root;
}

function validateOnboardingTestRoot(root: string) {
  if (!isPrivateFolder(root) || realpathSync.native(root) !== root) {
    throw new Error(
      "The onboarding test directory must be a private, owned directory without symlinks.",
    );
  }
  const marker = join(root, MARKER_NAME);
  if (!lstatSync(marker).isFile() || readFileSync(marker, "utf8") !== MARKER) {
    throw new Error("The onboarding test profile marker is invalid.");
  }
}

/** Makes `root` the data home of this process. */
export function initializeAutomatedTestProfile(root: string): IsolatedProfilePaths {
  if (!isPrivateFolder(root) || realpathSync.native(root) === realpathSync.native(homedir())) {
    throw new Error(
      "Automated tests require a private, owned directory distinct from the user home.",
    );
  }
  const home = realpathSync.native(root);
  for (const name of PROFILE_FOLDERS) {
    mkdirSync(inside(home, name), { recursive: true, mode: 0o700 });
  }
  setIsolatedDataHome(home);
  return { userData: join(home, "user-data"), downloads: join(home, "downloads") };
}

/** A new name for the sidecar's socket, or null outside a profile. */
export function onboardingTestSocketPath() {
  const home = isolatedDataHome();
  if (home === null) return null;
  const path = inside(home, "s", `${randomBytes(8).toString("base64url")}.sock`);
  if (Buffer.byteLength(path) > MAX_SOCKET_PATH_BYTES) {
    throw new Error(
      "The checkout path is too long for an isolated test socket. Use a shorter checkout path.",
    );
  }
  return path;
}

/** Keeps the sidecar's temporary files and caches inside the profile. */
export function onboardingTestRuntimeEnvironment(): Record<string, string> {
  const home = isolatedDataHome();
  if (home === null) return {};
  const cache = inside(home, "cache");
  const tmp = inside(home, "tmp");
  return {
    TMPDIR: tmp,
    XDG_CACHE_HOME: cache,
    HF_HOME: join(cache, "huggingface"),
    TORCH_HOME: join(cache, "torch"),
    MPLCONFIGDIR: join(cache, "matplotlib"),
    GRADIO_TEMP_DIR: tmp,
    PYTHONPYCACHEPREFIX: join(cache, "python"),
  };
}

/** In a profile, refuses a storage location outside it. */
export function assertOnboardingTestStoragePath(target: string) {
  const home = isolatedDataHome();
  if (home === null) return;
  try {
    safeAbsolutePathInside(home, target);
  } catch (cause) {
    throw new Error(`Choose a folder inside the onboarding test area: ${home}`, { cause });
  }
}

function inside(home: string, ...names: string[]) {
  return safeAbsolutePathInside(home, join(home, ...names));
}

function isPrivateFolder(path: string) {
  // Resolved first, because lstat follows a link whose name ends in a slash.
  const stats = lstatSync(resolve(path));
  return stats.isDirectory() && (stats.mode & 0o077) === 0 && stats.uid === process.getuid?.();
}
