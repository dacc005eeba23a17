import { randomUUID } from "node:crypto";
import { chmod, lstat, mkdtemp, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { logged } from "../frame/diagnostics";
import { hasErrorCode } from "../frame/error-codes";
import { syncFile, syncFolder } from "../storage/durable-files";
import { assertReplaceableDestination, type ExportDestination, moveIntoPlace } from "./destination";
import { AUDIO_WORDING } from "./wording";

// An export is made under a hidden name beside its destination, and gets its own name only when it
// is whole and on the disk. Whatever fails before that leaves the user's folder as it was.

/** For an export that is written in one go: `write` creates the file at the path that it gets. */
export async function exportThroughFile(
  destination: ExportDestination,
  write: (stagedPath: string) => Promise<void>,
) {
  await assertReplaceableDestination(destination);
  const stagedPath = join(dirname(destination.path), `.tolmira-export-${randomUUID()}.partial`);
  await withStaging(stagedPath, async () => {
    await write(stagedPath);
    await publish(stagedPath, destination);
  });
}

/** For an export that needs room: `write` works in a private folder, and answers its result's path. */
export async function exportThroughFolder(
  destination: ExportDestination,
  folderPrefix: `.tolmira-${string}-`,
  write: (folder: string) => Promise<string>,
  signal?: AbortSignal,
) {
  await assertReplaceableDestination(destination);
  const folder = await mkdtemp(join(dirname(destination.path), folderPrefix));
  await withStaging(folder, async () => {
    await setMode(folder, 0o700);
    if (!(await lstat(folder)).isDirectory()) {
      throw new Error((destination.wording ?? AUDIO_WORDING).badStagingFolder);
    }
    await publish(await write(folder), destination, signal);
  });
}

/** Removes what is left at `path` afterwards. Once the work is done, a leftover can't undo it. */
export async function withStaging<Result>(path: string, work: () => Promise<Result>) {
  const remove = () => rm(path, { recursive: true, force: true });
  let result: Result;
  try {
    result = await work();
  } catch (error) {
    await remove();
    throw error;
  }
  await logged("Removing export staging", remove);
  return result;
}

async function publish(stagedPath: string, destination: ExportDestination, signal?: AbortSignal) {
  await setMode(stagedPath, 0o600);
  await syncFile(stagedPath);
  // The user's folder is under no lock of ours.
  await assertReplaceableDestination(destination);
  signal?.throwIfAborted();
  await moveIntoPlace(stagedPath, destination);
  await syncExportFolder(dirname(destination.path));
}

/** A share that can't sync its folders is still a good place for an export. */
export function syncExportFolder(folder: string) {
  return logged("Syncing the export's folder", () => syncFolder(folder));
}

async function setMode(path: string, mode: number) {
  try {
    await chmod(path, mode);
  } catch (error) {
    // A memory card or a share that knows no modes is still a good place for an export.
    if (!hasErrorCode(error, "EPERM", "ENOTSUP", "ENOSYS")) throw error;
  }
}
