import {
  closeSync,
  constants,
  fstatSync,
  fsync,
  fsyncSync,
  lstatSync,
  openSync,
  readdirSync,
  realpathSync,
  rmSync,
  type Stats,
} from "node:fs";
import { basename, dirname, join } from "node:path";
import { promisify } from "node:util";
import { unlessAbsent } from "../../frame/storage-errors";

/** Enough to keep all of Node's threads for files busy, and few enough to be open at once anywhere. */
const LANES = 32;

// The folders of a cluster are removed and renamed whole, so nothing here ever follows a link.

export function isAbsent(path: string): boolean {
  return unlessAbsent(() => lstatSync(path)) === null;
}

/** An absent or empty folder holds no cluster. Anything else that isn't plainly one is refused. */
export function hasDatabaseCluster(dataDir: string): boolean {
  if (isAbsent(dataDir)) return false;
  assertOwnedRealDirectory(dataDir);

  const versionFile = join(dataDir, "PG_VERSION");
  if (isAbsent(versionFile)) {
    if (readdirSync(dataDir).length === 0) return false;
    throw new Error(`PGlite data is missing PG_VERSION: ${dataDir}`);
  }
  const stats = lstatSync(versionFile);
  if (!stats.isFile() || stats.nlink !== 1) {
    throw new Error(`PGlite PG_VERSION is not a regular file: ${versionFile}`);
  }
  if (leadsElsewhere(versionFile)) throw new Error(`PGlite PG_VERSION is symbolic: ${versionFile}`);
  return true;
}

/** Links further up are allowed; the folder itself must not be one. */
export function assertOwnedRealDirectory(path: string) {
  if (!lstatSync(path).isDirectory()) {
    throw new Error(`PGlite bootstrap path is not a directory: ${path}`);
  }
  if (leadsElsewhere(path)) throw new Error(`PGlite bootstrap path is symbolic: ${path}`);
}

export function removeBootstrapDirectory(path: string) {
  if (isAbsent(path)) return;
  assertOwnedRealDirectory(path);
  rmSync(path, { recursive: true });
  syncDirectory(dirname(path));
}

/**
 * Syncs every file and folder, the root last. Many go at a time: on a Mac each sync waits for the
 * drive, and one after another they would hold up the first start by 20 seconds.
 */
export async function syncTreeToDisk(root: string) {
  assertOwnedRealDirectory(root);
  const entries = readdirSync(root, { recursive: true, withFileTypes: true }).values();

  async function lane() {
    for (const entry of entries) {
      const path = join(entry.parentPath, entry.name);
      if (!entry.isFile() && !entry.isDirectory())
        throw new Error(`PGlite data contains an unsafe entry: ${path}`);
      const descriptor = entry.isFile() ? openRegularFile(path) : openDirectory(path);
      await promisify(fsync)(descriptor).finally(() => closeSync(descriptor));
    }
  }

  await Promise.all(Array.from({ length: LANES }, lane));
  syncDirectory(root);
}

export function syncDirectory(path: string, refusal?: string) {
  const descriptor = openDirectory(path, refusal);
  try {
    fsyncSync(descriptor);
  } finally {
    closeSync(descriptor);
  }
}

function openDirectory(path: string, refusal = "sync target is not a directory") {
  return openWithoutFollowing(path, (stats) => stats.isDirectory(), refusal);
}

function openRegularFile(path: string) {
  const refusal = "sync target is not a regular file";
  return openWithoutFollowing(path, (stats) => stats.isFile(), refusal);
}

function openWithoutFollowing(
  path: string,
  isExpected: (stats: Stats) => boolean,
  refusal: string,
) {
  const descriptor = openSync(path, constants.O_RDONLY | constants.O_NOFOLLOW);
  if (isExpected(fstatSync(descriptor))) return descriptor;
  closeSync(descriptor);
  throw new Error(`PGlite ${refusal}: ${path}`);
}

function leadsElsewhere(path: string) {
  // Not the native realpath: on a Mac it would take another letter case for another place.
  return realpathSync(path) !== join(realpathSync(dirname(path)), basename(path));
}
