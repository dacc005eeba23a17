import { chmodSync, linkSync, lstatSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { chmod, readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { unlessAbsent } from "../../frame/storage-errors";
import { syncFile } from "../durable-files";
import { forEachFile, withFileReader, writeNewFile } from "../file-streams";
import { StorageLocationError, type StorageNoun } from "./relocation-errors";
import { directories, distinctFiles, type StorageInventory } from "./storage-inventory";

/**
 * Fills an empty folder with what the inventory lists, durably. Hard links stay hard links.
 *
 * Syncing is fastest when all has been written, and then takes longer than the writing did. So that
 * the progress moves throughout, a byte counts half when it is written and half when it is synced.
 */
export async function copyStorageTree(
  sourceRoot: string,
  copyRoot: string,
  inventory: StorageInventory,
  onBytes: (count: number) => void,
) {
  const folders = directories(inventory);
  const files = distinctFiles(inventory);
  let halves = 0;
  function countHalf(bytes: number) {
    const counted = Math.floor(halves / 2);
    halves += bytes;
    onBytes(Math.floor(halves / 2) - counted);
  }

  for (const { relativePath } of folders) mkdirSync(join(copyRoot, relativePath), 0o700);
  await forEachFile(files, ({ relativePath, size, mode }, buffer) =>
    withFileReader({ path: join(sourceRoot, relativePath), size }, buffer, (reader) =>
      writeNewFile({ path: join(copyRoot, relativePath), size, mode }, reader, countHalf),
    ),
  );
  for (const entry of inventory.entries) {
    const first = entry.kind === "file" ? files[entry.hardLinkGroup] : undefined;
    if (first && first !== entry) {
      linkSync(join(copyRoot, first.relativePath), join(copyRoot, entry.relativePath));
    }
  }
  // Last and deepest first: nothing could be put into a folder that is already read-only.
  for (const { relativePath, mode } of folders.toReversed()) {
    chmodSync(join(copyRoot, relativePath), mode);
  }
  await syncStorageTree(copyRoot, inventory, countHalf);
}

export async function syncStorageTree(
  root: string,
  inventory: StorageInventory,
  onBytes?: (count: number) => void,
) {
  const entries = [...distinctFiles(inventory), ...directories(inventory), { relativePath: "" }];
  await forEachFile(entries, async (entry) => {
    await syncFile(join(root, entry.relativePath));
    if ("hardLinkGroup" in entry && entry.size > 0) onBytes?.(entry.size);
  });
}

/**
 * A copy on a drive that doesn't keep modes (exFAT, some network shares) can never be proven equal.
 * This finds that out in a moment, in an empty folder there, and not after hours of copying.
 */
export function assertDriveKeepsModes(
  folder: string,
  inventory: StorageInventory,
  noun: StorageNoun,
  { setMode = chmodSync } = {},
) {
  const probe = join(folder, "probe");
  const samples = new Map(inventory.entries.map((entry) => [entry.kind + entry.mode, entry]));
  for (const { kind, mode } of samples.values()) {
    if (kind === "file") writeFileSync(probe, "", { flag: "wx", mode: 0o600 });
    else mkdirSync(probe, 0o700);
    try {
      setMode(probe, mode);
    } catch {
      // Some drives refuse what others ignore. The look below tells for both.
    }
    const keptMode = lstatSync(probe).mode & 0o777;
    rmSync(probe, { recursive: true });
    if (keptMode !== mode) {
      throw new StorageLocationError(
        `This location doesn’t keep file permissions, which Tolmira needs to verify the ${noun} files. Choose another location.`,
        "validation",
      );
    }
  }
}

/** Also removes read-only folders. A tree that isn't there counts as removed. */
export async function removeStorageTree(root: string) {
  if (unlessAbsent(() => lstatSync(root))?.isDirectory()) await makeFoldersWritable(root);
  await rm(root, { recursive: true, force: true, maxRetries: 3, retryDelay: 100 });
}

async function makeFoldersWritable(folder: string) {
  // If this matters, the removal fails next and says so.
  await chmod(folder, 0o700).catch(() => {});
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    if (entry.isDirectory()) await makeFoldersWritable(join(folder, entry.name));
  }
}
