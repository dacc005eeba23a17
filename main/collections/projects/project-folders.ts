import { randomUUID } from "node:crypto";
import { existsSync, lstatSync, mkdirSync } from "node:fs";
import { mkdir, open, rm, unlink } from "node:fs/promises";
import { dirname, join } from "node:path";
import { logged } from "../../frame/diagnostics";
import { hasErrorCode } from "../../frame/error-codes";
import { unlessAbsent, unlessUnreachable } from "../../frame/storage-errors";
import { moveDurably, syncFolder } from "../../storage/durable-files";
import { realBoundaryPath, realPath, safeAbsolutePathInside } from "../../storage/safe-paths";
import { StorageUnavailableError } from "../../storage/store-root";
import { parseTolmiraProjectId, TolmiraProjectError } from "./project-fields";

// `Tolmira/Projects` has a folder for each Project, which holds at most its cover. A folder is
// there before its row and goes after it, so a crash leaves at worst a folder without a row.

class ProjectStorageUnavailableError extends StorageUnavailableError {
  override name = "ProjectStorageUnavailableError";
}

export const unsafeStorage = (message: string) =>
  new TolmiraProjectError(409, message, "unsafe_project_storage");

/**
 * Where the folder belongs, whatever stands there. `~/Tolmira` may be a link to another drive, as
 * it may for the library: null while that drive is away.
 */
export const projectsRootPath = () =>
  unlessUnreachable(() => join(realBoundaryPath("Tolmira"), "Projects"));

/** Makes the folder where it is missing. */
export function projectsRoot() {
  const root = projectsRootPath();
  if (root === null) throw new ProjectStorageUnavailableError("Projects folder", null);
  for (const folder of [dirname(root), root]) ensurePlainDirectory(folder);
  return root;
}

export function projectDirectory(projectId: string) {
  return checkedPathInsideProjects(parseTolmiraProjectId(projectId));
}

export function checkedPathInsideProjects(...parts: string[]) {
  return checkedProjectEntry(projectsRoot(), join(...parts));
}

/** The entry's path, if no link lies on the way to it. */
export function checkedProjectEntry(folder: string, name: string) {
  const path = join(folder, name);
  let resolved: string;
  try {
    resolved = safeAbsolutePathInside(folder, path);
  } catch {
    throw unsafeStorage("Project storage contains an unsafe path.");
  }
  if (resolved !== path) throw unsafeStorage("Project storage contains an unexpected path alias.");
  return path;
}

export function assertPlainDirectory(path: string) {
  if (!lstatSync(path).isDirectory()) {
    throw unsafeStorage("The Project storage path is not a safe directory.");
  }
  if (realPath(path) !== path) throw unsafeStorage("The Project storage path is not canonical.");
}

export function ensurePlainDirectory(path: string) {
  try {
    mkdirSync(path, 0o700);
  } catch (error) {
    if (!hasErrorCode(error, "EEXIST")) throw error;
  }
  assertPlainDirectory(path);
}

export function safeStoredDirectory(path: string) {
  if (!lstatSync(path).isDirectory()) {
    throw unsafeStorage("Project storage contains an unsafe entry.");
  }
}

/** Makes the folder, lets `fill` write into it, then inserts the row. A failure leaves no folder. */
export async function withNewProjectFolder<Row>(
  projectId: string,
  { fill, insertRow }: { fill(folder: string): Promise<void>; insertRow(): Promise<Row> },
) {
  const folder = projectDirectory(projectId);
  await mkdir(folder, 0o700);
  assertPlainDirectory(folder);
  try {
    await fill(folder);
    await syncFolder(dirname(folder));
    return await insertRow();
  } catch (error) {
    await logged("Removing failed Project directory", () => removeFolder(folder));
    throw error;
  }
}

/** The folder waits as a tombstone while the row is deleted, and comes back if that fails. */
export async function withProjectFolderRemoved(projectId: string, deleteRow: () => Promise<void>) {
  const folder = projectDirectory(projectId);
  if (!existsSync(folder)) return deleteRow();

  const tombstone = checkedPathInsideProjects(`${projectId}.deleting-${randomUUID()}`);
  assertPlainDirectory(folder);
  try {
    await moveDurably(folder, tombstone);
    await deleteRow();
  } catch (error) {
    if (existsSync(tombstone) && !existsSync(folder)) await moveDurably(tombstone, folder);
    throw error;
  }
  await logged("Removing Project deletion tombstone", () => removeFolder(tombstone));
}

/** The id in the name of a tombstone. */
export function tombstoneOwner(name: string) {
  return /^(.{36})\.deleting-[0-9a-f-]{36}$/i.exec(name)?.[1];
}

export async function removeFolder(folder: string) {
  safeStoredDirectory(folder);
  await rm(folder, { recursive: true });
  await syncFolder(dirname(folder));
}

/** Fails if anything is there already. */
export async function writePrivateFile(path: string, bytes?: Buffer) {
  const file = await open(path, "wx", 0o600);
  try {
    if (bytes) await file.writeFile(bytes);
    await file.sync();
  } finally {
    await file.close();
  }
}

export async function removeRegularFileIfPresent(path: string) {
  const stats = unlessAbsent(() => lstatSync(path));
  if (!stats) return;
  if (!stats.isFile()) throw unsafeStorage("Project storage contains an unsafe file.");
  await unlink(path);
}
