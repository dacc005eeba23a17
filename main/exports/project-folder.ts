/*
 * Exports a Project as a new folder with a subfolder for each kind that has takes, and a trimmed
 * and an untrimmed WAV for each take. Preparing only reads the library, so the caller can ask for
 * a destination before anything is written. Writing fills a staging folder inside the destination,
 * syncs it from the files upwards and then gives it a free name with a single rename. Nothing
 * stands under the final name before that rename.
 */
import { randomUUID } from "node:crypto";
import { lstatSync, renameSync } from "node:fs";
import { lstat, mkdir, realpath } from "node:fs/promises";
import { isAbsolute, join } from "node:path";
import {
  type FolderExportResult,
  GENERATED_AUDIO_EXPORT_RANGES,
  type GeneratedAudioExportRange,
} from "../../shared/exports";
import {
  GENERATED_AUDIO_LIST_KEYS,
  type GeneratedAudioProjectKind,
} from "../../shared/generated-audio";
import type { TolmiraProjectDetail } from "../../shared/kinds/project-detail";
import { hasErrorCode } from "../frame/error-codes";
import { withGeneratedArtifactLock } from "../inference/artifacts/generated-artifact-lock";
import { syncFile } from "../storage/durable-files";
import { safeAbsolutePathInside } from "../storage/safe-paths";
import { assertOutsideLibrary } from "./destination";
import {
  MAX_DEFAULT_TITLE_BYTES,
  MAX_EXPORT_DIRECTORY_BYTES,
  paddedOrdinal,
  sanitizedExportBaseName,
  suggestedTolmiraProjectAudioExportDirectoryName,
  truncateUtf8,
  UNTITLED_AUDIO,
} from "./export-names";
import {
  assertVariationAudio,
  type ExportLibrary,
  type GeneratedAudioExportSource,
  readProject,
} from "./export-source";
import { syncExportFolder, withStaging } from "./staging";
import { writeWaveCopy } from "./wave-export";

interface PreparedTolmiraProjectAudioExport {
  suggestedDirectoryName: string;
  entries: TolmiraProjectAudioExportEntry[];
  /** Members without an official take. */
  skippedItemCount: number;
}

interface TolmiraProjectAudioExportEntry {
  kind: GeneratedAudioProjectKind;
  sourcePath: string;
  audio: GeneratedAudioExportSource;
}

/**
 * The order counts: members are read and written in it, whatever order the Project's own lists
 * have among themselves.
 */
const PROJECT_EXPORT_DIRECTORIES = [
  ["song", "Songs"],
  ["sample", "Samples"],
  ["sound-fx", "Sound FX"],
  ["tone", "Tones"],
] as const;

const MAX_NAME_NUMBER = 9999;

/** Finds the official take of every member. */
export async function prepareTolmiraProjectAudioExport(
  project: TolmiraProjectDetail,
  library: ExportLibrary,
): Promise<PreparedTolmiraProjectAudioExport> {
  const entries: TolmiraProjectAudioExportEntry[] = [];
  let skippedItemCount = 0;
  for (const [kind] of PROJECT_EXPORT_DIRECTORIES) {
    for (const { id } of project[GENERATED_AUDIO_LIST_KEYS[kind]]) {
      const member = await readProject(library, kind, id);
      // An id that the library no longer finds stops the export; it isn't counted as skipped.
      if (!member) throw new Error("Project audio export membership is stale");
      // Having no official take is an ordinary state and is only counted. An official take without
      // completed audio makes `assertVariationAudio` throw instead.
      if (!member.officialVariationId) {
        skippedItemCount++;
        continue;
      }
      const audio = assertVariationAudio(member, member.officialVariationId);
      const sourcePath = await library.getJobAudioPath(audio.generationJobId);
      entries.push({ kind, sourcePath, audio });
    }
  }
  // Reached for an empty Project and also when every member was skipped.
  if (entries.length === 0) throw new Error("Project has no completed official audio to export");
  const suggestedDirectoryName = suggestedTolmiraProjectAudioExportDirectoryName(project.name);
  return { suggestedDirectoryName, entries, skippedItemCount };
}

/** Makes a new folder inside `destinationRoot`, whole or not at all. */
export async function writeTolmiraProjectAudioExport(
  destinationRoot: string,
  { suggestedDirectoryName, entries, skippedItemCount }: PreparedTolmiraProjectAudioExport,
): Promise<FolderExportResult> {
  const root = await assertProjectExportRoot(destinationRoot);
  // Staging inside `root` lets the final step be a rename within one folder, with no copying. The
  // random part keeps exports that run side by side apart.
  const staging = join(root, `.tolmira-project-export-${randomUUID()}.partial`);
  await mkdir(staging, 0o700);
  const directoryName = await withStaging(staging, async () => {
    for (const [kind, name] of PROJECT_EXPORT_DIRECTORIES) {
      const ofKind = entries.filter((entry) => entry.kind === kind);
      if (ofKind.length > 0) await writeSubfolder(root, join(staging, name), ofKind);
    }
    // The subfolders have synced their files and themselves by now. This covers their own entries
    // in the staging folder, before it takes its final name.
    await syncExportFolder(staging);
    return moveUnderFreeName(root, staging, suggestedDirectoryName);
  });
  // The new name is an entry of `root`, so it can only be synced after the rename.
  await syncExportFolder(root);
  const itemCount = entries.length;
  const fileCount = itemCount * GENERATED_AUDIO_EXPORT_RANGES.length;
  return { status: "exported", directoryName, itemCount, fileCount, skippedItemCount };
}

async function assertProjectExportRoot(destinationRoot: string) {
  if (!isAbsolute(destinationRoot)) {
    throw new Error("Project audio export destination must be absolute");
  }
  // Resolving first accepts a symbolic link to a folder, and lets the library check judge the real
  // location instead of the link's.
  const root = await realpath(destinationRoot);
  if (!(await lstat(root)).isDirectory()) {
    throw new Error("Project audio export destination must be a directory");
  }
  assertOutsideLibrary(root);
  return root;
}

async function writeSubfolder(
  root: string,
  folder: string,
  entries: TolmiraProjectAudioExportEntry[],
) {
  await mkdir(safeAbsolutePathInside(root, folder), 0o700);
  // The index counts within this kind, so numbering starts again in each subfolder, and both
  // ranges of a take share a number.
  for (const [index, { sourcePath, audio }] of entries.entries()) {
    for (const range of GENERATED_AUDIO_EXPORT_RANGES) {
      const name = projectAudioFileName(audio.title, index, entries.length, range);
      const path = safeAbsolutePathInside(root, join(folder, name));
      // The lock covers one copy at a time and is released before the sync, which needs only the
      // new file.
      await withGeneratedArtifactLock(sourcePath, () =>
        writeWaveCopy(sourcePath, path, audio, range),
      );
      await syncFile(path);
    }
  }
  await syncExportFolder(folder);
}

function projectAudioFileName(
  title: string,
  index: number,
  itemCount: number,
  range: GeneratedAudioExportRange,
) {
  const prefix = `${paddedOrdinal(index, itemCount)}-`;
  const suffix = `-${range}.wav`;
  // Prefix and suffix are ASCII, so their lengths are byte counts too. `01-` and `-untrimmed.wav`
  // take 3 + 14 = 17 bytes off the limit, and the trimmed name takes 15, so a very long title may
  // be cut at different places in the two names.
  const room = MAX_DEFAULT_TITLE_BYTES - prefix.length - suffix.length;
  return prefix + sanitizedExportBaseName(title, UNTITLED_AUDIO, room) + suffix;
}

/** Without a pause between choosing and taking, so that two of our exports never pick one name. */
function moveUnderFreeName(root: string, staging: string, suggestedName: string) {
  const name = availableProjectExportDirectoryName(root, suggestedName);
  try {
    // Another program can still take the name after it was found free. A file or a filled folder
    // there makes the rename fail with one of the codes below, which becomes a plain message with
    // the cause attached.
    renameSync(staging, join(root, name));
  } catch (cause) {
    if (!hasErrorCode(cause, "EEXIST", "ENOTEMPTY", "ENOTDIR")) throw cause;
    throw new Error("Project audio export destination already exists", { cause });
  }
  return name;
}

function availableProjectExportDirectoryName(root: string, suggestedName: string) {
  // With `Film` and `Film 2` present, 1 and 2 are passed over and `Film 3` is returned.
  for (let number = 1; number <= MAX_NAME_NUMBER; number++) {
    const suffix = number === 1 ? "" : ` ${number}`;
    // The number's length is taken off before cutting, so a long name loses bytes of its title and
    // never its number.
    const name = truncateUtf8(suggestedName, MAX_EXPORT_DIRECTORY_BYTES - suffix.length) + suffix;
    const path = safeAbsolutePathInside(root, join(root, name));
    // `lstatSync` looks at a link itself, so a symbolic link that leads nowhere still counts as a
    // taken name.
    if (!lstatSync(path, { throwIfNoEntry: false })) return name;
  }
  throw new Error("Could not allocate a Project audio export directory");
}
