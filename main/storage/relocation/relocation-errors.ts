import { errorCode, hasErrorCode } from "../../frame/error-codes";

const NO_ACCESS = "Tolmira could not access the storage folder. Check its permissions and retry.";
const DRIVE_LOST = "The drive became unavailable during the move. Reconnect it and retry.";

/** What messages call a store. */
export type StorageNoun = "library" | "model";

type StorageLocationErrorCode = "busy" | "validation" | "disk" | "storage";

/** A refused or failed change of a storage location. The message is meant for the user. */
export class StorageLocationError extends Error {
  override name = "StorageLocationError";
  /** Both are set for the code "disk". */
  readonly requiredBytes: number | null;
  readonly availableBytes: number | null;

  constructor(
    message: string,
    readonly code: StorageLocationErrorCode,
    details: ErrorOptions & { requiredBytes?: number; availableBytes?: number } = {},
  ) {
    super(message, details);
    this.requiredBytes = details.requiredBytes ?? null;
    this.availableBytes = details.availableBytes ?? null;
  }
}

/**
 * Settings, stored paths and files may disagree until the next start settles them. Whoever sees
 * this undoes nothing and keeps the store reserved.
 */
export class StorageRelocationPersistenceError extends StorageLocationError {
  override name = "StorageRelocationPersistenceError";

  constructor(noun: StorageNoun, cause: unknown) {
    super(
      `Tolmira could not make the ${noun} storage change durable. Restart Tolmira before using ${noun} storage again.`,
      "storage",
      { cause },
    );
  }
}

export function storageRelocationFailureMessage(failure: unknown): string {
  if (failure instanceof StorageLocationError) return failure.message;
  switch (errorCode(failure)) {
    case "ENOSPC":
      return "The destination ran out of space. The original files were kept.";
    case "EACCES":
    case "EPERM":
      return NO_ACCESS;
    case "EROFS":
      return "The destination is read-only. Choose a writable location.";
    case "EIO":
    case "ENXIO":
    case "ENODEV":
      return DRIVE_LOST;
    case "ENOTEMPTY":
      return "A destination folder changed during the move. The original files were kept.";
    case "storage_unavailable":
      return failure instanceof Error
        ? failure.message
        : "The current storage location is unavailable.";
    default:
      return "The storage move failed. The original files were kept. See the application log for details.";
  }
}

export function driveLostError(cause: unknown) {
  return new StorageLocationError(DRIVE_LOST, "storage", { cause });
}

/** Among thousands of files, the user can only mend the permissions of one that has a name. */
export function namingUnreadablePath(failure: unknown, path: string): unknown {
  if (!hasErrorCode(failure, "EACCES", "EPERM")) return failure;
  const message = `${NO_ACCESS} It could not read ${path}.`;
  return new StorageLocationError(message, "storage", { cause: failure });
}
