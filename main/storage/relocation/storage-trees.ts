import { chmodSync, linkSync, lstatSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { chmod, readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { unlessAbsent } from "../../frame/storage-errors";
import { syncFile } from "../durable-files";
import { forEachFile, withFileReader, writeNewFile } from "../file-streams";
import { StorageLocationError, type StorageNoun } from "./relocation-errors";
import { directories, distinctFiles, type StorageInventory } from "./storage-inventory";

/**
 * Syncing takes most of a copy's time. Left to the end, it makes the progress stand still, and done
 * after every file it holds up the writing of the next.
 */
const FILES_PER_BATCH = 500;
const ROOT = { relativePath: "" };

/** Fills an empty folder with what the inventory lists, durably. Hard links stay hard links. */
export async function copyStorageTree(
  sourceRoot: string,
  copyRoot: string,
  inventory: StorageInventory,
  onBytes: (count: number) => void,
) {
  const folders = directories(inventory);
  const files = distinctFiles(inventory);

  for (const { relativePath } of folders) mkdirSync(join(copyRoot, relativePath), 0o700);
  for (let start = 0; start < files.length; start += FILES_PER_BATCH) {
    const batch = files.slice(start, start + FILES_PER_BATCH);
    await forEachFile(batch, ({ relativePath, size, mode }, buffer) =>
      withFileReader({ path: join(sourceRoot, relativePath), size }, buffer, (reader) =>
        writeNewFile({ path: join(copyRoot, relativePath), size, mode }, reader, onBytes),
      ),
    );
    await syncEntries(copyRoot, batch);
  }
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
  await syncEntries(copyRoot, [...folders, ROOT]);
}

export async function syncStorageTree(root: string, inventory: StorageInventory) {
  await syncEntries(root, [...distinctFiles(inventory), ...directories(inventory), ROOT]);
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

function syncEntries(root: string, entries: { relativePath: string }[]) {
  return forEachFile(entries, ({ relativePath }) => syncFile(join(root, relativePath)));
}

async function makeFoldersWritable(folder: string) {
  // If this matters, the removal fails next and says so.
  await chmod(folder, 0o700).catch(() => {});
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    if (entry.isDirectory()) await makeFoldersWritable(join(folder, entry.name));
  }
}
