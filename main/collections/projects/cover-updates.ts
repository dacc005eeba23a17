import { randomUUID } from "node:crypto";
import { closeSync, existsSync, readdirSync } from "node:fs";
import { rename } from "node:fs/promises";
import { isRfcUuid } from "../../../shared/guards";
import { logged } from "../../frame/diagnostics";
import { moveDurably, syncFolder } from "../../storage/durable-files";
import {
  assertPlainDirectory,
  checkedProjectEntry,
  projectDirectory,
  removeRegularFileIfPresent,
  unsafeStorage,
  writePrivateFile,
} from "./project-folders";
import {
  imageColumns,
  invalidStoredImage,
  openStoredCover,
  PROJECT_COVER_FILENAMES,
  type ProjectImage,
  projectImageMatches,
  type StoredImage,
  storedProjectImage,
} from "./project-images";
import { mapProject, type ProjectRow, updateProjectRow } from "./project-rows";

// A cover is replaced under a marker that names the revision to come. The row's update is the
// commit: a marker that a crash leaves behind is rolled forward if the row has its revision, and
// back if not. Everything here runs on the mutation queue, or before the API exists.

export type CoverUpdateStep = "marked" | "written" | "moved aside" | "installed" | "committed";

interface CoverChange {
  name: string;
  description: string;
  /**
   * Null removes the cover. Called once the Project's folder is in order, so that a selection stays
   * usable if it isn't.
   */
  takeImage(): ProjectImage | null;
}

export async function writeFirstCover(folder: string, { bytes, format }: ProjectImage) {
  const partial = checkedProjectEntry(folder, `.cover-${randomUUID()}.partial`);
  await writePrivateFile(partial, bytes);
  await moveDurably(partial, checkedProjectEntry(folder, format.fileName));
}

export async function replaceProjectCover(
  row: ProjectRow,
  { takeImage, ...texts }: CoverChange,
  { reached }: { reached?(step: CoverUpdateStep): Promise<void> } = {},
) {
  await reconcileProjectCoverStorage(row);
  const image = takeImage();
  const oldName = storedProjectImage(row)?.format.fileName;
  // Before the marker: one beside a damaged cover could not be rolled back, and would stop the start.
  if (oldName) closeSync(openStoredCover(row).artifact.fd);

  const coverRevision = randomUUID();
  const files = updateFiles(projectDirectory(row.id), coverRevision);
  const undoSteps: (() => Promise<void>)[] = [];
  let updated: ProjectRow;
  try {
    await writePrivateFile(files.marker);
    await reached?.("marked");
    if (image) await writePrivateFile(files.partial, image.bytes);
    await reached?.("written");
    if (oldName) {
      await rename(files.cover(oldName), files.backup(oldName));
      undoSteps.unshift(() => restoreBackup(files, oldName));
    }
    await reached?.("moved aside");
    if (image) {
      const cover = files.cover(image.format.fileName);
      if (existsSync(cover))
        throw unsafeStorage("Project storage contains an unexpected cover file.");
      await rename(files.partial, cover);
      undoSteps.unshift(() => removeRegularFileIfPresent(cover));
    }
    await syncFolder(files.folder);
    await reached?.("installed");
    updated = await updateProjectRow(row.id, { ...texts, ...imageColumns(image), coverRevision });
  } catch (error) {
    await logged("Rolling back Project cover update", async () => {
      for (const undo of undoSteps) await undo();
      await removeUpdateFiles(files);
    });
    throw error;
  }
  await logged("Cleaning committed Project cover update", async () => {
    await reached?.("committed");
    await removeUpdateFiles(files);
  });
  return mapProject(updated);
}

/** Takes an interrupted replacement to the side that the row records. */
export async function reconcileProjectCoverStorage(row: ProjectRow) {
  const folder = projectDirectory(row.id);
  assertPlainDirectory(folder);
  const [revision, another] = readdirSync(folder).flatMap(coverUpdateMarkerRevision);
  if (!revision) return;
  if (another) throw unsafeStorage("Project storage contains conflicting cover updates.");

  const files = updateFiles(folder, revision);
  const image = storedProjectImage(row);
  if (!image) await removeCovers(files);
  else if (revision.toLowerCase() === row.coverRevision) await rollForward(files, image);
  else await rollBack(files, image);
  await removeUpdateFiles(files);
}

type UpdateFiles = ReturnType<typeof updateFiles>;

function updateFiles(folder: string, revision: string) {
  const entry = (suffix: string) =>
    checkedProjectEntry(folder, `.cover-update-${revision}${suffix}`);
  return {
    folder,
    marker: entry(".marker"),
    partial: entry(".partial"),
    backup: (coverName: string) => entry(`.previous-${coverName}`),
    cover: (coverName: string) => checkedProjectEntry(folder, coverName),
  };
}

function coverUpdateMarkerRevision(name: string) {
  const revision = /^\.cover-update-(.+)\.marker$/.exec(name)?.[1];
  return isRfcUuid(revision) ? revision : [];
}

async function rollForward(files: UpdateFiles, image: StoredImage) {
  const { fileName } = image.format;
  assertMatches(files.cover(fileName), image, "Committed Project cover update is incomplete.");
  await removeCovers(files, { except: fileName });
}

async function rollBack(files: UpdateFiles, image: StoredImage) {
  const { fileName } = image.format;
  if (!existsSync(files.backup(fileName))) {
    assertMatches(files.cover(fileName), image, "Project cover update cannot be rolled back.");
    return;
  }
  assertMatches(files.backup(fileName), image, "Previous Project cover is invalid.");
  await removeCovers(files);
  await restoreBackup(files, fileName);
}

async function restoreBackup(files: UpdateFiles, coverName: string) {
  if (existsSync(files.cover(coverName))) {
    throw unsafeStorage("Project cover rollback destination already exists.");
  }
  await moveDurably(files.backup(coverName), files.cover(coverName));
}

function assertMatches(path: string, image: StoredImage, complaint: string) {
  if (!projectImageMatches(path, image)) throw invalidStoredImage(complaint);
}

async function removeCovers(files: UpdateFiles, { except = "" } = {}) {
  for (const name of PROJECT_COVER_FILENAMES) {
    if (name !== except) await removeRegularFileIfPresent(files.cover(name));
  }
}

/** The marker goes last, so that whatever is left is found again. */
async function removeUpdateFiles({ folder, partial, backup, marker }: UpdateFiles) {
  for (const path of [partial, ...PROJECT_COVER_FILENAMES.map(backup), marker]) {
    await removeRegularFileIfPresent(path);
  }
  await syncFolder(folder);
}
