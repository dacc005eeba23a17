/*
 * Moves a store's folder through the host's bridge and turns each step into an operation to show.
 * It publishes a preparing state first, then the host's progress, and ends with null or a final
 * message. Errors from the bridge become a failed result, and a failed settings refresh only
 * lengthens the message, so neither reaches the caller as a rejection.
 */
import { errorMessage } from "../../shared/errors";
import type {
  StorageMoveResult,
  StorageRelocationProgress,
  StorageRelocationResult,
} from "../../shared/storage-location";
import { formatBytes } from "../ui/format-bytes";

/**
 * Picks the bridge functions, and also appears word for word in messages such as "The library move
 * failed."
 */
export type Store = "model" | "library";

/** To a folder that the user picks, back to the default one, or away from a drive that is gone. */
export type StorageMoveKind = "select" | "reset" | "abandon";

/**
 * The status tells which fields exist: progress while the move runs, a message once it has ended.
 */
export type StorageOperation =
  | { store: Store; status: "running"; progress: StorageRelocationProgress }
  | { store: Store; status: "failed" | "deferred" | "succeeded"; message: string };

interface StorageMove {
  store: Store;
  kind: StorageMoveKind;
  /**
   * May reject: the move has already been decided by then, so its outcome is still published.
   */
  refreshSettings: () => Promise<unknown>;
  /** Null closes the dialog: the user dismissed the host's question. */
  publish: (operation: StorageOperation | null) => void;
}

/** Runs one move in the host, and publishes what there is to show about it. Never throws. */
export async function runStorageMove({ store, kind, refreshSettings, publish }: StorageMove) {
  const showProgress = (progress: StorageRelocationProgress) =>
    publish({ store, status: "running", progress });
  // Published before the host is asked, so there is something to show even if no progress event
  // ever comes.
  showProgress({ phase: "preparing", completedBytes: 0, totalBytes: 0 });

  const result = await requestMove(store, kind, showProgress);
  // Cancelled and failed moves end here, without a refresh of the settings.
  if (result.status === "cancelled") return publish(null);
  if (result.status === "failed") return publish({ store, ...result });

  // Runs before the final publish, so the settings have been read again, or are known not to be,
  // when the outcome appears.
  const suffix = await refreshSettings().then(
    () => "",
    () => " Settings could not refresh. Reopen Settings to reload the location.",
  );
  // The host's "updated" is shown as "succeeded"; "deferred" keeps its name.
  const status = result.status === "deferred" ? "deferred" : "succeeded";
  publish({ store, status, message: describeResult(store, result) + suffix });
}

const BRIDGE_MEMBERS = {
  model: {
    select: "selectModelStorageLocation",
    reset: "resetModelStorageLocation",
    abandon: "useDefaultModelFolder",
    onProgress: "onModelStorageProgress",
  },
  library: {
    select: "selectLibraryStorageLocation",
    reset: "resetLibraryStorageLocation",
    abandon: "useDefaultLibraryFolder",
    onProgress: "onLibraryStorageProgress",
  },
} as const;

async function requestMove(
  store: Store,
  kind: StorageMoveKind,
  onProgress: (progress: StorageRelocationProgress) => void,
): Promise<StorageMoveResult> {
  const members = BRIDGE_MEMBERS[store];
  const move = window.electronAPI?.[members[kind]];
  // Subscribes before the move starts, so that its first events aren't missed.
  const unsubscribe = window.electronAPI?.[members.onProgress]?.(onProgress);
  try {
    // Thrown inside the `try`, so a missing function ends as a failed result like any other error.
    if (!move) throw new Error("Storage selection is unavailable. Restart Tolmira and try again.");
    // The `await` matters: without it, `finally` would unsubscribe while the move still ran, and a
    // rejection would get past the `catch`.
    return await move();
  } catch (error) {
    const fallback = `The ${store} move failed. See the application log for details.`;
    return { status: "failed", message: errorMessage(error, fallback) };
  } finally {
    // Happens before the caller publishes the outcome, so a late event can't turn a finished
    // operation back into a running one.
    unsubscribe?.();
  }
}

function describeResult(store: Store, result: StorageRelocationResult) {
  if (result.status === "updated") {
    // A cleanup warning replaces the standard sentence instead of following it, though the move
    // still counts as a success.
    return result.cleanupWarning ?? `The ${store} storage location was updated.`;
  }
  // Only a lack of space comes with sizes, for example 1.5 GB free and 12 GB needed. Any other
  // reason asks the user to reconnect the drive.
  const advice =
    result.reason === "space"
      ? `The default drive has ${formatBytes(result.availableBytes)} free and needs ${formatBytes(result.requiredBytes)}. Free up space and retry Reset to Default.`
      : `Reconnect the drive holding ${store === "model" ? "your models" : "your library"}, then retry Reset to Default.`;
  return `The return to Default is pending. ${advice}`;
}
