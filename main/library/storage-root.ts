import { accessSync, constants } from "node:fs";
import { join, relative } from "node:path";
import { hasErrorCode } from "../frame/error-codes";
import { displayPathUnderHome } from "../storage/relocation/storage-volumes";
import { pathContains } from "../storage/safe-paths";
import { createStoreRoot, type StorageBase, StorageUnavailableError } from "../storage/store-root";

export class LibraryStorageUnavailableError extends StorageUnavailableError {
  override name = "LibraryStorageUnavailableError";

  constructor(storageBase: StorageBase) {
    super("library location", storageBase);
  }
}

/** The library can be read, but takes no files: its drive is locked or fails, or it isn't ours. */
export class LibraryReadOnlyError extends LibraryStorageUnavailableError {
  override name = "LibraryReadOnlyError";
  override message =
    `Tolmira cannot write to the library location ${displayPathUnderHome(this.storageBase ?? activeLibraryRootAbs())}. Make it writable again.`;
}

export const libraryRoot = createStoreRoot({
  noun: "library",
  folderName: "Library",
  preferredKey: "libraryStorageLocation",
  activeKey: "activeLibraryStorageLocation",
  unavailableError: (base) => new LibraryStorageUnavailableError(base),
});

export const activeLibraryStorageBase = libraryRoot.activeStorageBase;
export const unresolvedLibraryRootForStorageBase = libraryRoot.unresolvedRootForStorageBase;

let awaitedBase: string | null = null;

/** The root that every reader and writer of the library uses. Created when missing. */
export function activeLibraryRootAbs(): string {
  assertNotAwaitingDrive();
  return libraryRoot.activeRootAbs();
}

/** Ask before writing to the library: a drive may turn read-only at any moment. */
export function assertLibraryIsWritable() {
  const root = activeLibraryRootAbs();
  try {
    accessSync(root, constants.W_OK);
  } catch (error) {
    if (hasErrorCode(error, "EROFS", "EACCES", "EPERM")) {
      throw new LibraryReadOnlyError(activeLibraryStorageBase());
    }
  }
}

/** The real path of a file or folder of the library; one that leaves it is refused. */
export function safePathInsideLibrary(relativePath: string): string {
  assertNotAwaitingDrive();
  return libraryRoot.safePathInsideRoot(relativePath);
}

/**
 * Keeps the library unavailable, in the name of that base, until it is called with null. While an
 * interrupted move can't be settled, nobody knows which of its two trees is the library.
 */
export function keepLibraryUnavailable(base: string | null) {
  awaitedBase = base;
}

/** Where a stored absolute path lies once the library has moved. Paths outside it stay. */
export function rebaseLibraryPath(
  stored: string | null,
  sourceRoot: string,
  destinationRoot: string,
): string | null {
  if (!stored || !pathContains(sourceRoot, stored)) return stored;
  return join(destinationRoot, relative(sourceRoot, stored));
}

function assertNotAwaitingDrive() {
  if (awaitedBase !== null) throw new LibraryStorageUnavailableError(awaitedBase);
}
