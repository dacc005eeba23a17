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
 * Syncs every file, and every folder after what is in it. A folder's files go together: on a Mac
 * each waits for the drive, and one after another they would hold up the first start by 20 seconds.
 */
export async function syncTreeToDisk(root: string) {
  assertOwnedRealDirectory(root);
  const files: string[] = [];
  for (const entry of readdirSync(root, { withFileTypes: true })) {
    const path = join(root, entry.name);
    if (entry.isDirectory()) await syncTreeToDisk(path);
    else if (entry.isFile()) files.push(path);
    else throw new Error(`PGlite data contains an unsafe entry: ${path}`);
  }
  await Promise.all(files.map(syncRegularFile));
  syncDirectory(root);
}

export function syncDirectory(path: string, refusal = "sync target is not a directory") {
  const descriptor = openWithoutFollowing(path, (stats) => stats.isDirectory(), refusal);
  try {
    fsyncSync(descriptor);
  } finally {
    closeSync(descriptor);
  }
}

async function syncRegularFile(path: string) {
  const refusal = "sync target is not a regular file";
  const descriptor = openWithoutFollowing(path, (stats) => stats.isFile(), refusal);
  try {
    await promisify(fsync)(descriptor);
  } finally {
    closeSync(descriptor);
  }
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
