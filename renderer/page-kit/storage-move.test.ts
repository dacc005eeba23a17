/*
 * Runs library resets against a fake host and checks what gets published. The table covers each
 * kind of result with its final message and the number of settings refreshes. The other tests
 * cover the order of progress events, a refresh that fails and a missing bridge.
 */
import { expect, it, vi } from "vitest";
import { GIB } from "../../shared/byte-units";
import type { StorageMoveResult } from "../../shared/storage-location";
import { fakeHost } from "../api/testing/fake-host";
import { runStorageMove, type StorageOperation } from "./storage-move";

const updated = { status: "updated", moved: true, cleanupWarning: null } as const;
/**
 * Lacks a `reason`, which each table row adds. The sizes appear in the "space" message as 1.5 GB
 * and 12 GB.
 */
const deferred = {
  status: "deferred",
  availableBytes: 1.5 * GIB,
  requiredBytes: 12 * GIB,
} as const;

/**
 * Returns everything that was published, in order, so the last entry is the outcome.
 */
async function move(refreshSettings = async () => {}) {
  const published: (StorageOperation | null)[] = [];
  const publish = (operation: StorageOperation | null) => published.push(operation);
  await runStorageMove({ store: "library", kind: "reset", refreshSettings, publish });
  return published;
}

// The columns are the host's result, the published status and message, and the number of
// refreshes. No status means that null is published. A cancelled or failed move refreshes nothing,
// while a deferred one refreshes just like a completed one.
it.each<[StorageMoveResult, string | undefined, string | undefined, number]>([
  [{ status: "cancelled" }, undefined, undefined, 0],
  [{ status: "failed", message: "The drive is full." }, "failed", "The drive is full.", 0],
  [updated, "succeeded", "The library storage location was updated.", 1],
  [
    { ...updated, cleanupWarning: "The old copy remains." },
    "succeeded",
    "The old copy remains.",
    1,
  ],
  [
    { ...deferred, reason: "space" },
    "deferred",
    "The return to Default is pending. The default drive has 1.5 GB free and needs 12 GB. Free up space and retry Reset to Default.",
    1,
  ],
  [
    { ...deferred, reason: "unavailable" },
    "deferred",
    "The return to Default is pending. Reconnect the drive holding your library, then retry Reset to Default.",
    1,
  ],
])("tells the outcome %j", async (result, status, message, refreshes) => {
  fakeHost({}, { resetLibraryStorageLocation: async () => result });
  const refreshSettings = vi.fn(async () => {});
  expect((await move(refreshSettings)).at(-1)).toEqual(
    status ? { store: "library", status, message } : null,
  );
  expect(refreshSettings).toHaveBeenCalledTimes(refreshes);
});

it("opens at once, follows the progress, and stops listening before it ends", async () => {
  const progress = { phase: "copying", completedBytes: 1, totalBytes: 2 } as const;
  const listeners = new Set<(event: typeof progress) => void>();
  // Serves both as the host's move and as the settings refresh. The first call must reach the
  // listener. The second comes after the move has ended, and would publish one more progress entry
  // if the listener were still there.
  const report = async () => {
    for (const listener of listeners) listener(progress);
  };
  fakeHost(
    {},
    {
      // Reports before it resolves, so this progress belongs to the running move.
      resetLibraryStorageLocation: () => report().then(() => updated),
      onLibraryStorageProgress(listener) {
        listeners.add(listener);
        return () => listeners.delete(listener);
      },
    },
  );
  // Arrays must match in length here, so a fourth entry from a late listener would fail the test.
  expect(await move(report)).toMatchObject([
    { progress: { phase: "preparing" } },
    { progress },
    { status: "succeeded" },
  ]);
});

it("still reports a success when the settings can't be read afterwards", async () => {
  fakeHost({}, { resetLibraryStorageLocation: async () => updated });
  // The refresh rejects, yet the status stays "succeeded" and the message gains a second part.
  expect((await move(() => Promise.reject(new Error("Gone")))).at(-1)).toMatchObject({
    status: "succeeded",
    message:
      "The library storage location was updated. Settings could not refresh. Reopen Settings to reload the location.",
  });
});

it("fails in words without a bridge", async () => {
  // No fake host is set up, so the bridge has no function to call, and the error raised for that
  // is published as a failure.
  expect((await move()).at(-1)).toMatchObject({
    status: "failed",
    message: "Storage selection is unavailable. Restart Tolmira and try again.",
  });
});
