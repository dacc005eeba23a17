import { createHash } from "node:crypto";
import { type BigIntStats, lstatSync, readdirSync } from "node:fs";
import { resolve, sep } from "node:path";
import { realPath } from "../safe-paths";
import { namingUnreadablePath, StorageLocationError, type StorageNoun } from "./relocation-errors";

// The JSON text of an inventory is a stored format: its digest stands in the journal of a move and
// is computed again by a later run. The order of these members is part of it.
export interface StorageInventory {
  /** Depth first, each folder before what it holds. */
  entries: StorageInventoryEntry[];
  /** A file with several names counts once. */
  storedBytes: number;
}

export type StorageInventoryEntry = DirectoryEntry | FileEntry;

interface DirectoryEntry {
  kind: "directory";
  relativePath: string;
  /** Permission bits only. */
  mode: number;
}

interface FileEntry {
  kind: "file";
  relativePath: string;
  mode: number;
  size: number;
  /** The same for all names of one file; counted up from 0 in the order of the walk. */
  hardLinkGroup: number;
  /** Only in a proven inventory. */
  contentSha256?: string;
}

/** What changes when anything happens to a path. */
export type StoragePathFingerprint = ReturnType<typeof fingerprintOf>;

export interface StorageInventorySnapshot {
  inventory: StorageInventory;
  /** The root's, then one for each entry. */
  fingerprints: StoragePathFingerprint[];
}

/** The file manager drops one into every folder it shows. It is no part of a store. */
export const FINDER_FILE_NAME = ".DS_Store";

export function inventory(root: string, noun: StorageNoun): StorageInventory {
  return inventorySnapshot(root, noun).inventory;
}

/** One walk of a store. Links and special files are refused: a move never follows or copies one. */
export function inventorySnapshot(root: string, noun: StorageNoun): StorageInventorySnapshot {
  const refusal = (message: string) => new StorageLocationError(message, "storage");
  const linkRefusal = (path: string) =>
    refusal(`Refusing to move symlinked ${noun} storage: ${path}`);

  const absoluteRoot = resolve(root);
  const rootStats = lstatSync(absoluteRoot, { bigint: true });
  if (!rootStats.isDirectory() || realPath(absoluteRoot) !== absoluteRoot) {
    throw linkRefusal(absoluteRoot);
  }

  const found: StorageInventory = { entries: [], storedBytes: 0 };
  const fingerprints = [fingerprintOf("", rootStats)];
  const groupsOfLinkedFiles = new Map<string, number>();
  let groupCount = 0;

  function hardLinkGroupOf({ dev, ino, nlink, size }: BigIntStats) {
    if (nlink > 1n) {
      const known = groupsOfLinkedFiles.get(`${dev}:${ino}`);
      if (known !== undefined) return known;
      groupsOfLinkedFiles.set(`${dev}:${ino}`, groupCount);
    }
    found.storedBytes += Number(size);
    return groupCount++;
  }

  function walk(folder: string, prefix: string) {
    for (const name of sortedNames(folder)) {
      const path = folder + sep + name;
      const relativePath = prefix + name;
      const stats = lstatSync(path, { bigint: true });
      const mode = Number(stats.mode) & 0o777;
      if (stats.isFile()) {
        if (name === FINDER_FILE_NAME) continue;
        const [size, hardLinkGroup] = [Number(stats.size), hardLinkGroupOf(stats)];
        found.entries.push({ kind: "file", relativePath, mode, size, hardLinkGroup });
        fingerprints.push(fingerprintOf(relativePath, stats));
      } else if (stats.isDirectory()) {
        found.entries.push({ kind: "directory", relativePath, mode });
        fingerprints.push(fingerprintOf(relativePath, stats));
        walk(path, `${relativePath}/`);
      } else {
        throw stats.isSymbolicLink()
          ? linkRefusal(path)
          : refusal(`Refusing to move unsupported ${noun} storage entry: ${path}`);
      }
    }
  }

  walk(absoluteRoot, "");
  return { inventory: found, fingerprints };
}

export function inventoriesMatch(a: StorageInventory, b: StorageInventory) {
  return JSON.stringify(a) === JSON.stringify(b);
}

export function storageInventoryDigest(of: StorageInventory): string {
  return createHash("sha256").update(JSON.stringify(of)).digest("hex");
}

/** Everything in an inventory follows from the fingerprints, so only they are compared. */
export function storageInventorySnapshotsMatch(
  { fingerprints: expected }: StorageInventorySnapshot,
  { fingerprints: current }: StorageInventorySnapshot,
) {
  return (
    expected.length === current.length &&
    expected.every((fingerprint, index) => fingerprintsMatch(fingerprint, current[index]))
  );
}

/** A folder's size and times are left out: a passing Finder file changes them. */
export function fingerprintOf(relativePath: string, stats: BigIntStats) {
  const { dev, ino, mode, nlink, size, mtimeNs, ctimeNs } = stats;
  return stats.isDirectory()
    ? { relativePath, dev, ino, mode, nlink: 0n, size: 0n, mtimeNs: 0n, ctimeNs: 0n }
    : { relativePath, dev, ino, mode, nlink, size, mtimeNs, ctimeNs };
}

export function fingerprintsMatch(a: StoragePathFingerprint, b?: StoragePathFingerprint) {
  return (
    a.relativePath === b?.relativePath &&
    a.dev === b.dev &&
    a.ino === b.ino &&
    a.mode === b.mode &&
    a.nlink === b.nlink &&
    a.size === b.size &&
    a.mtimeNs === b.mtimeNs &&
    a.ctimeNs === b.ctimeNs
  );
}

/** Each file once, under the first of its names. The index is the file's `hardLinkGroup`. */
export function distinctFiles({ entries }: StorageInventory): FileEntry[] {
  const files: FileEntry[] = [];
  for (const entry of entries) {
    if (entry.kind === "file") files[entry.hardLinkGroup] ??= entry;
  }
  return files;
}

export function directories({ entries }: StorageInventory): DirectoryEntry[] {
  return entries.filter((entry) => entry.kind === "directory");
}

/** Made at first use: it reads the system's language data, which a start shouldn't wait for. */
let collator: Intl.Collator | undefined;

function sortedNames(folder: string) {
  // A fixed locale, or another system language would change the digest between crash and restart.
  collator ??= new Intl.Collator("en");
  const { compare } = collator;
  try {
    // The collator calls some different names equal, such as the two spellings of "é".
    return readdirSync(folder).sort((a, b) => compare(a, b) || (a < b ? -1 : 1));
  } catch (error) {
    throw namingUnreadablePath(error, folder);
  }
}
