/*
 * Gives callers the audio and peaks of completed jobs, waits for jobs to end, and deletes
 * standalone ones. A job id becomes a completed job, then a checked path, then a descriptor opened
 * under the lock of its WAV. Work that may write or delete enters a library write first and takes
 * the artifact lock second; opening audio needs only the lock.
 */
import { closeSync, fstatSync, openSync } from "node:fs";
import { setTimeout as delay } from "node:timers/promises";
import { isTerminalInferenceStatus } from "../../../shared/inference";
import { withLibraryWrite } from "../../library/relocation-guard";
import { READ_WITHOUT_FOLLOWING } from "../../storage/file-streams";
import { DEFAULT_TIMING } from "../engine";
import { CompletedAudioNotFoundError, ProjectOwnedJobError } from "../inference-errors";
import {
  deleteCompletedStableAudioJob,
  getInferenceJob,
  requireInferenceJob,
} from "../jobs/job-store";
import { ensureLibraryIsReady } from "../library-gate";
import {
  ensureWaveformPeaks,
  validateWaveformPeaksFileDescriptor,
  waveformPeaksPathForAudio,
} from "../peaks/waveform-peaks";
import { withGeneratedArtifactLock } from "./generated-artifact-lock";
import {
  liesInAbandonedLibrary,
  regularFileExists,
  stableAudioPathFromJob,
} from "./generated-artifacts";
import { ensureStableAudioArtifacts, validateWaveFile } from "./published-audio";
import { withTombstones } from "./tombstones";
import { readPcm16WaveLayoutFromFileDescriptor } from "./wave-files";

/** Whoever holds it owns the descriptor: hand it to `streamGeneratedArtifact`, or close it. */
export interface GeneratedArtifactFile {
  path: string;
  fd: number;
  byteLength: number;
}

/**
 * The deadline is looked at only before each poll, so a job that ends during the last pause still
 * counts as timed out. A limit of 0 throws without a lookup.
 */
export async function waitForInferenceJob(jobId: string, limitMs = 300_000) {
  const deadline = Date.now() + limitMs;
  while (Date.now() < deadline) {
    const job = await requireInferenceJob(jobId);
    if (isTerminalInferenceStatus(job.status)) return job;
    await delay(DEFAULT_TIMING.pollIntervalMs);
  }
  throw new Error("Inference job timed out");
}

/** Takes no lock: the file may be gone a moment later. */
export async function getJobAudioPath(jobId: string): Promise<string> {
  const path = stableAudioPathFromJob(await requireCompletedAudioJob(jobId));
  if (!regularFileExists(path, "Audio output")) throw new Error("Audio output is not a file");
  return path;
}

/** The open file can be read to its end, also when it is deleted meanwhile. */
export async function openJobAudioFile(jobId: string): Promise<GeneratedArtifactFile> {
  const path = await getJobAudioPath(jobId);
  // The path was found before joining the line, so a deletion ahead of it makes the open fail. The
  // lock ends once the file is open and checked.
  return withGeneratedArtifactLock(path, () =>
    openRegularGeneratedArtifact(path, "Audio output", readPcm16WaveLayoutFromFileDescriptor),
  );
}

export function getJobWaveformPeaksPath(jobId: string): Promise<string> {
  // Takes no artifact lock here, because `ensureStableAudioArtifacts` takes it itself and a second
  // one on the same path would wait for ever.
  return withPeaksLibraryWrite(jobId, (path) =>
    ensureStableAudioArtifacts(path, validateWaveFile(path)),
  );
}

/** Makes the peaks anew when they are missing or damaged. */
export function openJobWaveformPeaksFile(jobId: string): Promise<GeneratedArtifactFile> {
  return withPeaksLibraryWrite(jobId, (path) =>
    withGeneratedArtifactLock(path, async () => {
      // Measured under the lock, so that the peaks are made from and checked against the same WAV.
      const metadata = validateWaveFile(path);
      const peaksPath = waveformPeaksPathForAudio(path);
      await ensureWaveformPeaks(path, peaksPath, metadata);
      return openRegularGeneratedArtifact(peaksPath, "Waveform peaks", (fd) =>
        validateWaveformPeaksFileDescriptor(fd, metadata),
      );
    }),
  );
}

/** Deletes a completed standalone job with its files. */
export function deleteGeneratedAudio(jobId: string): Promise<void> {
  return withLibraryWrite("deleting generations", async () => {
    const job = await requireCompletedAudioJob(jobId);
    if (job.variationId) throw new ProjectOwnedJobError("delete");
    const deleteRow = async () => {
      if (!(await deleteCompletedStableAudioJob(job.id))) throw new CompletedAudioNotFoundError();
    };
    // Has to come before `stableAudioPathFromJob`, which throws for a path outside the active
    // library.
    if (liesInAbandonedLibrary(job)) return deleteRow();
    const path = stableAudioPathFromJob(job);
    await withGeneratedArtifactLock(path, () =>
      withTombstones(STANDALONE_DELETION, async (moveAside) => {
        moveAside([[path, waveformPeaksPathForAudio(path)]]);
        await deleteRow();
      }),
    );
  });
}

const STANDALONE_DELETION = {
  scope: "Failed to remove deleted generation artifact",
  notRegularError: () => new Error("Generation artifact is not a regular file"),
};

async function requireCompletedAudioJob(jobId: string) {
  await ensureLibraryIsReady();
  const job = await getInferenceJob(jobId);
  // A missing job has no status, so it fails the first test and gets the same error as an
  // unfinished one.
  if (job?.status !== "completed" || job.kind === "qwen" || !job.outputPath) {
    throw new CompletedAudioNotFoundError();
  }
  return job;
}

/** Reading peaks may have to write them, so it can't overlap with a move of the library. */
function withPeaksLibraryWrite<T>(jobId: string, work: (audioPath: string) => Promise<T>) {
  return withLibraryWrite("reading generated audio", async () =>
    work(await getJobAudioPath(jobId)),
  );
}

function openRegularGeneratedArtifact(
  path: string,
  label: string,
  validate: (fd: number) => unknown,
): GeneratedArtifactFile {
  // `libraryPathFromStored` vouches only for the folders, so the open itself must refuse a link in
  // the last place. The checks then use the descriptor and hold for the very file that is read.
  const fd = openSync(path, READ_WITHOUT_FOLLOWING);
  try {
    const file = fstatSync(fd);
    if (!file.isFile()) throw new Error(`${label} is not a regular file`);
    validate(fd);
    return { path, fd, byteLength: file.size };
  } catch (error) {
    // No caller has the descriptor yet, so a failed check would leak it.
    closeSync(fd);
    throw error;
  }
}
