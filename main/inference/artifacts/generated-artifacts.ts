import { lstatSync, mkdirSync } from "node:fs";
import { unlink } from "node:fs/promises";
import { dirname, join, relative, resolve, sep } from "node:path";
import { cloudProviderForModel } from "../../../shared/cloud-generation";
import { errorMessage } from "../../../shared/errors";
import {
  GENERATED_AUDIO_COLLECTIONS,
  type GeneratedAudioProjectKind,
} from "../../../shared/generated-audio";
import { isOneOf } from "../../../shared/guards";
import { isConfirmedAbsence, unlessAbsent } from "../../frame/storage-errors";
import {
  activeLibraryRootAbs,
  assertLibraryIsWritable,
  safePathInsideLibrary,
} from "../../library/storage-root";
import { pathContains } from "../../storage/safe-paths";
import type { InferenceJob } from "../jobs/inference-job";
import { waveformPeaksPathForAudio } from "../peaks/waveform-peaks";
import { SA3_MODELS } from "../stable-audio-parameters";

// A job's files lie in `<library>/generations/<owner>/<model id>/`: `<job id>.partial` while the
// audio is made, then `<job id>.wav` with its peaks beside it. The paths stored with a job are
// checked again at every use, because the disk may have changed since.

export const GENERATIONS_FOLDER = "generations";

type JobIdentity = Pick<InferenceJob, "id" | "projectKind" | "modelId">;

/** Happens to every job of a drive that the user has given up for the default folder. */
export class OutsideLibraryError extends Error {
  override name = "OutsideLibraryError";
  constructor() {
    super("Stored inference path is outside the Tolmira library");
  }
}

/** Makes the folder of a new audio job, and answers the two paths to store with it. */
export function prepareOutputPaths(
  projectKind: GeneratedAudioProjectKind | null,
  modelId: string,
  jobId: string,
) {
  const job = { id: jobId, projectKind, modelId };
  prepareOutputFolder(job);
  const outputPath = expectedStableAudioPath(job);
  return { tempOutputPath: partialPathForAudio(outputPath), outputPath };
}

/** Once more before paid audio is written: an empty folder is easily tidied away. */
export function prepareOutputFolder(job: JobIdentity) {
  // Node would report a read-only drive as a missing folder.
  assertLibraryIsWritable();
  mkdirSync(dirname(expectedStableAudioPath(job)), { recursive: true });
}

export function stableAudioPathFromJob(job: JobIdentity & Pick<InferenceJob, "outputPath">) {
  if (!job.outputPath) throw new Error("Stable Audio job has no output path");
  const path = libraryPathFromStored(job.outputPath);
  if (path !== expectedStableAudioPath(job)) {
    throw new Error("Stored generation output does not match its job");
  }
  return path;
}

/**
 * Whether the job's audio lies where the layout would have it, but in a library that the user has
 * given up. Its rows may be deleted; no file there is ours to touch.
 */
export function liesInAbandonedLibrary(job: JobIdentity & Pick<InferenceJob, "outputPath">) {
  if (!job.outputPath) return false;
  const path = resolve(job.outputPath);
  const ending = ["", GENERATIONS_FOLDER, ownershipOf(job), job.modelId, `${job.id}.wav`].join(sep);
  return path.endsWith(ending) && !pathContains(activeLibraryRootAbs(), path);
}

export function partialPathForAudio(audioPath: string) {
  return audioPath.replace(/\.wav$/, ".partial");
}

/** Where Google's own bytes lie until the job is completed, and where they are first written. */
export function lyriaReceivedPaths(audioPath: string) {
  const received = audioPath.replace(/\.wav$/, ".received");
  return { received, staging: `${received}.partial` };
}

/** Where a cloud job that has failed keeps what was paid for. None for a local model. */
export function cloudSideFiles(audioPath: string, modelId: string) {
  if (!cloudProviderForModel(modelId)) return [];
  return [partialPathForAudio(audioPath), ...Object.values(lyriaReceivedPaths(audioPath))];
}

/** Vouches for the folders of the path. Whoever opens its last component must not follow a link. */
export function libraryPathFromStored(pathname: string): string {
  const root = activeLibraryRootAbs();
  const path = resolve(pathname);
  if (!pathContains(root, path)) throw new OutsideLibraryError();
  const folder = dirname(path);
  if (safePathInsideLibrary(relative(root, folder)) !== folder) {
    throw new Error("Stored inference path traverses a symlink");
  }
  return path;
}

/** False when nothing is there. A link, or anything else that is not a file, is refused. */
export function regularFileExists(pathname: string, label: string): boolean {
  const entry = unlessAbsent(() => lstatSync(pathname));
  if (entry && !entry.isFile()) throw new Error(`${label} is not a regular file`);
  return entry !== null;
}

/** Removes a stored partial file, or a WAV with its peaks, as far as it can. Never fails. */
export async function removePartial(pathname: string | null | undefined) {
  if (!pathname) return;
  let path: string;
  try {
    path = libraryPathFromStored(pathname);
  } catch (error) {
    console.warn(`[inference] refused to remove partial output: ${errorMessage(error)}`);
    return;
  }
  await removeIfPresent(path, "partial output");
  if (path.endsWith(".wav")) {
    await removeIfPresent(waveformPeaksPathForAudio(path), "waveform peaks");
  }
}

export async function removeJobFiles(job: Pick<InferenceJob, "tempOutputPath" | "outputPath">) {
  await removePartial(job.tempOutputPath);
  await removePartial(job.outputPath);
}

export async function removeReceivedLyria({ kind, outputPath }: InferenceJob) {
  if (kind !== "lyria" || !outputPath) return;
  for (const path of Object.values(lyriaReceivedPaths(outputPath))) await removePartial(path);
}

function expectedStableAudioPath(job: JobIdentity) {
  return join(stableAudioDirectory(ownershipOf(job), job.modelId), `${job.id}.wav`);
}

function ownershipOf({ projectKind }: JobIdentity) {
  return projectKind ? GENERATED_AUDIO_COLLECTIONS[projectKind] : "standalone";
}

function stableAudioDirectory(ownership: string, modelId: string) {
  if (!isOneOf(modelId, SA3_MODELS) && !cloudProviderForModel(modelId)) {
    throw new Error("Stored Stable Audio model identity is invalid");
  }
  const inLibrary = join(GENERATIONS_FOLDER, ownership, modelId);
  const folder = safePathInsideLibrary(inLibrary);
  if (folder !== join(activeLibraryRootAbs(), inLibrary)) {
    throw new Error("Stable Audio artifact directory traverses a symlink");
  }
  return folder;
}

async function removeIfPresent(path: string, label: string) {
  try {
    await unlink(path);
  } catch (error) {
    if (isConfirmedAbsence(error)) return;
    console.warn(`[inference] failed to remove ${label}: ${errorMessage(error)}`);
  }
}
