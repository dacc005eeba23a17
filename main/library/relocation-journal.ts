import { existsSync } from "node:fs";
import { isAbsolute, resolve } from "node:path";
import { isRecord } from "../../shared/guards";
import { unlessUnreachable } from "../frame/storage-errors";
import { overlapOnDisk } from "../storage/relocation/destination-plan";
import type { StorageRelocationJournal } from "../storage/relocation/storage-descriptor";
import { pathContains, realPath } from "../storage/safe-paths";
import { getSetting, setSetting, settingsInitialized } from "../storage/settings";
import { isFileSystemRoot, type StorageBase } from "../storage/store-root";
import { libraryRoot } from "./storage-root";

/** Not synced: the move does that where it matters. */
export function writeLibraryRelocationJournal(journal: StorageRelocationJournal | null) {
  setSetting("storageRelocationJournal", journal);
}

/**
 * The record of a move whose commit has begun. One that is malformed, or belongs to another state
 * of the settings, reads as none; one that may be current but can't be trusted fails.
 */
export function readLibraryRelocationJournal(): StorageRelocationJournal | null {
  const stored = settingsInitialized() ? getSetting("storageRelocationJournal") : null;
  if (!isJournal(stored)) return null;
  try {
    return isCurrent(stored) ? stored : null;
  } catch (cause) {
    throw new Error(
      "The library relocation record could not be verified. Resolve the storage condition and relaunch.",
      { cause },
    );
  }
}

function isJournal(value: unknown): value is StorageRelocationJournal {
  const isAbsolutePath = (path: unknown) => typeof path === "string" && isAbsolute(path);
  return (
    isRecord(value) &&
    value.noun === "library" &&
    (value.base === null || isAbsolutePath(value.base)) &&
    isAbsolutePath(value.sourceRoot) &&
    isAbsolutePath(value.destinationRoot) &&
    typeof value.inventoryDigest === "string" &&
    /^[0-9a-f]{64}$/.test(value.inventoryDigest)
  );
}

function isCurrent({ base, sourceRoot, destinationRoot }: StorageRelocationJournal) {
  if (base !== null) {
    if (isFileSystemRoot(resolve(base))) return false;
    const realBase = unlessUnreachable(() => realPath(base));
    if (realBase !== null && realBase !== resolve(base)) {
      throw new Error(`The recorded base ${base} no longer resolves to itself.`);
    }
  }
  if (!isRootOf(libraryRoot.activeStorageBase(), sourceRoot)) return false;
  if (!isRootOf(base, destinationRoot)) return false;
  if (pathContains(sourceRoot, destinationRoot) || pathContains(destinationRoot, sourceRoot)) {
    return false;
  }
  if (overlapOnDisk(sourceRoot, destinationRoot)) {
    throw new Error("The recorded roots physically overlap.");
  }
  return true;
}

function isRootOf(base: StorageBase, root: string) {
  const actual = libraryRoot.unmaterializedRootForStorageBase(base);
  if (actual !== null) return actual === root;
  // Links to or on a drive that is away can't be followed. The default folder's may lead anywhere
  // that is away too; none may leave a chosen base.
  return base === null ? !existsSync(root) : pathContains(base, root);
}
