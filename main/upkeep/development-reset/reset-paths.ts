import { lstatSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import { isAbsolute, join, parse, relative, resolve, sep } from "node:path";
import { isRecord } from "../../../shared/guards";
import { hasErrorCode } from "../../frame/error-codes";
import { unlessAbsent } from "../../frame/storage-errors";
import { realPath, safeAbsolutePathInside } from "../../storage/safe-paths";
import { SETTINGS_FILE_NAME } from "../../storage/settings";

// What a reset may delete. Whatever doesn't look exactly as expected is refused.

export type DevelopmentPaths = ReturnType<typeof developmentPaths>;
export type SampleSoundFxResetTargets = ReturnType<typeof sampleSoundFxResetPaths>;

const FIXED_PATHS = ["userData", "database", "tolmira"] as const;
const MODEL_ROOT = { setting: "activeModelStorageLocation", leaf: "Models", noun: "model" };
const LIBRARY_ROOT = { setting: "activeLibraryStorageLocation", leaf: "Library", noun: "library" };
const CUSTOM_RESET_ROOTS = [MODEL_ROOT, LIBRARY_ROOT];

export function developmentPaths(homeFolder = homedir(), platform: string = process.platform) {
  if (platform !== "darwin") throw new Error("Tolmira development reset commands require macOS.");
  const home = resolve(homeFolder);
  if (isRoot(home)) throw new Error("Refusing to use the filesystem root as the home directory.");
  const userData = join(home, "Library/Application Support/Tolmira");
  return { home, userData, database: join(userData, "pglite"), tolmira: join(home, "Tolmira") };
}

export function assertExpectedPaths(paths: DevelopmentPaths) {
  const fixed = developmentPaths(paths.home, "darwin");
  for (const key of FIXED_PATHS) {
    if (resolve(paths[key]) !== fixed[key])
      throw new Error(`Refusing to reset unexpected ${key} path.`);
  }
  const home = realPath(fixed.home);
  for (const key of FIXED_PATHS) {
    if (statusOf(fixed[key])?.isSymbolicLink())
      throw new Error(`Refusing to reset symbolic link: ${fixed[key]}`);
    exactSafePath(home, join(home, relative(fixed.home, fixed[key])));
  }
}

export function sampleSoundFxResetPaths(paths: DevelopmentPaths) {
  assertExpectedPaths(paths);
  const boundary =
    configuredBase(paths, LIBRARY_ROOT, "the active library location") ?? realPath(paths.home);
  const folder = (...names: string[]) =>
    plainFolder(exactSafePath(boundary, join(boundary, "Tolmira/Library", ...names)));
  plainFolder(boundary);
  const libraryRoot = folder();
  folder("generations");
  return {
    libraryRoot,
    samples: folder("generations", "samples"),
    soundFx: folder("generations", "sound-fx"),
  };
}

/** The stores that lie outside the default data root, the deepest first. */
export function customResetTargets(paths: DevelopmentPaths) {
  const targets = CUSTOM_RESET_ROOTS.flatMap((store) => {
    const base = configuredBase(paths, store, `the configured ${store.noun} storage location`);
    const root = base && exactSafePath(base, join(base, "Tolmira", store.leaf));
    return root && root !== join(realPath(paths.home), "Tolmira", store.leaf)
      ? [{ noun: store.noun, root: plainFolder(root) }]
      : [];
  });
  return targets.sort(
    (first, second) => second.root.split(sep).length - first.root.split(sep).length,
  );
}

export function assertNoPendingStorageRelocation(paths: DevelopmentPaths) {
  if (readSettings(paths).storageRelocationJournal == null) return;
  throw new Error(
    `Refusing a full reset while a storage relocation is in flight. Launch Tolmira to finish it, or clear storageRelocationJournal in ${settingsPath(paths)}, then retry.`,
  );
}

/** Null for the default location. */
function configuredBase(
  paths: DevelopmentPaths,
  { setting, noun }: typeof MODEL_ROOT,
  nameWhenAway: string,
) {
  const base = readSettings(paths)[setting] ?? null;
  if (base === null) return null;
  if (typeof base !== "string" || !isAbsolute(base))
    throw new Error(`Refusing an invalid configured ${noun} storage location.`);
  let isFolder: boolean;
  try {
    isFolder = lstatSync(base).isDirectory();
  } catch (cause) {
    throw new Error(`Refusing to reset while ${nameWhenAway} is unavailable.`, { cause });
  }
  if (!isFolder || realPath(base) !== resolve(base) || isRoot(resolve(base))) {
    throw new Error(`Refusing an unsafe configured ${noun} storage location.`);
  }
  return resolve(base);
}

function readSettings(paths: DevelopmentPaths) {
  let settings: unknown;
  try {
    settings = JSON.parse(readFileSync(settingsPath(paths), "utf8"));
  } catch (cause) {
    if (hasErrorCode(cause, "ENOENT")) return {};
    // The parser's own message would quote the file, which holds the user's keys.
    if (cause instanceof SyntaxError)
      throw new Error("Refusing to reset with an unreadable Tolmira settings file.");
    throw new Error("Refusing to reset without reading the active library setting.", { cause });
  }
  if (!isRecord(settings))
    throw new Error("Refusing to reset with an invalid Tolmira settings file.");
  return settings;
}

function exactSafePath(boundary: string, target: string) {
  if (safeAbsolutePathInside(boundary, target) === target) return target;
  throw new Error(`Refusing to reset a path that traverses a symbolic link: ${target}`);
}

/** A missing folder passes too. */
function plainFolder(path: string) {
  if (statusOf(path)?.isDirectory() === false)
    throw new Error(`Refusing to reset unsafe directory: ${path}`);
  return path;
}

function statusOf(path: string) {
  return unlessAbsent(() => lstatSync(path));
}

function settingsPath({ userData }: DevelopmentPaths) {
  return join(userData, SETTINGS_FILE_NAME);
}

function isRoot(path: string) {
  return path === parse(path).root;
}
