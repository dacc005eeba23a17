/*
 * Turns a backend's finished partial WAV into a completed job in a fixed order: check the file
 * against the report, move it to its final path, make its peaks, then write the row. The file
 * comes before the row, so a job isn't completed here until its audio is in place. A failure after
 * the move leaves a published WAV, which a later attempt takes up instead of the partial file.
 */
import { existsSync, lstatSync } from "node:fs";
import { resolve } from "node:path";
import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import { GENERATED_AUDIO_LABELS } from "../../../shared/generated-audio";
import type { InferenceJobStatus } from "../../../shared/inference";
import { reportDiagnosticError } from "../../frame/diagnostics";
import { activeLibraryStorageBase, libraryRoot } from "../../library/storage-root";
import { createNotification } from "../../services/notifications";
import { captureUsage } from "../../services/usage-analytics";
import { moveDurably } from "../../storage/durable-files";
import { type Engine, owningKind } from "../engine";
import { settleLostTerminalTransition, untilItSucceeds } from "../execution/terminal-writes";
import type { InferenceJob, JobResult } from "../jobs/inference-job";
import { completedWith, IN_FLIGHT, updateInferenceJob } from "../jobs/job-store";
import { isAudioByteCount } from "../jobs/public-job";
import type { StableAudioJobFinalization } from "../registered-kind";
import { libraryPathFromStored, stableAudioPathFromJob } from "./generated-artifacts";
import {
  ensureStableAudioArtifacts,
  InvalidWaveOutputError,
  validateWaveFile,
} from "./published-audio";
import type { WaveMetadata } from "./wave-files";

/**
 * Takes a backend's finished partial file into the library and completes its job. `report` is what
 * the backend says about the file: `outputPath`, `bytes` and `seed`.
 */
export async function completeStableAudioJob(engine: Engine, job: InferenceJob, report: JobResult) {
  const { outputPath, metadata } = await publish(job, report);
  const result = { ...report, ...publishedResult(job, outputPath, metadata) };
  // The WAV is published by now, so a failure here carries the result along for the repair.
  await ensureStableAudioArtifacts(outputPath, metadata, {
    result,
    // A cancellation stops the drawing and leaves this call as an abort error, before the row is
    // written.
    shouldAbort: () => engine.cancellationRequests.has(job.id),
  });

  // Stability may deliver after quitting has already re-queued or interrupted its job.
  const completableFrom: readonly InferenceJobStatus[] =
    job.executionBackend === "stability" ? ["queued", ...IN_FLIGHT, "interrupted"] : IN_FLIGHT;
  const finalized = await untilItSucceeds(engine, FINALIZING[job.projectKind ?? "standalone"], () =>
    finalizeAudioJob(engine, job, { outputPath, result, metadata }, completableFrom),
  );
  // False is no error to retry: the job is no longer this call's to complete, though its WAV
  // already lies in the library.
  if (!finalized) await settleLostTerminalTransition(engine, job, outputPath);
  else if (job.projectKind) await announceVariation(job.projectKind);
}

/** One attempt. False when the job is no longer the caller's to complete. */
export async function finalizeAudioJob(
  engine: Engine,
  job: InferenceJob,
  audio: Omit<StableAudioJobFinalization, "jobId">,
  standaloneStatuses: readonly InferenceJobStatus[],
): Promise<boolean> {
  const owner = owningKind(engine, job);
  // An owning kind finalizes the job itself and isn't given `standaloneStatuses`, which limit only
  // the direct update below.
  if (owner) return owner.finalize({ jobId: job.id, ...audio });
  const patch = {
    ...completedWith(audio.result, standaloneStatuses),
    outputPath: audio.outputPath,
  };
  return (await updateInferenceJob(job.id, patch)) !== null;
}

/** What publishing adds to a job's result. A Lyria model chooses the length itself. */
function publishedResult(job: InferenceJob, outPath: string, metadata: WaveMetadata) {
  if (job.kind !== "lyria") return { outPath };
  // For example, 1,323,000 frames at 44,100 Hz give 30 seconds, which replaces any length in the
  // report.
  return { outPath, seconds: metadata.frameCount / metadata.sampleRateHz };
}

/** The result of a job that is completed from its file, without a backend's report. */
export function recoveredResult(job: InferenceJob, outPath: string, metadata: WaveMetadata) {
  // Later entries win: the size is measured from the file instead of taken from the old result,
  // and the seed comes from the request. For other kinds, spreading false adds nothing.
  return {
    ...job.result,
    ...publishedResult(job, outPath, metadata),
    bytes: lstatSync(outPath).size,
    ...(job.kind === "stable-audio" && { seed: job.request.seed }),
  };
}

/** The point of no return: from here on, the audio survives a crash and a power cut. */
export async function moveIntoLibrary(partialPath: string, outputPath: string) {
  await moveDurably(partialPath, outputPath);
  libraryRoot.expectContentUnder(activeLibraryStorageBase());
}

const FINALIZING = {
  sample: "Persisting completed sample variation",
  "sound-fx": "Persisting completed Sound FX variation",
  tone: "Persisting completed tone variation",
  song: "Persisting completed song variation",
  standalone: "Persisting completed Stable Audio job",
};

async function publish(job: InferenceJob, report: JobResult) {
  if (!job.tempOutputPath || !job.outputPath) {
    throw new Error("Stable Audio job has no output paths");
  }
  const partialPath = libraryPathFromStored(job.tempOutputPath);
  const outputPath = stableAudioPathFromJob(job);
  // A report without a path passes; a relative one is resolved against the working directory
  // before it is compared.
  if (typeof report.outputPath === "string" && resolve(report.outputPath) !== partialPath) {
    throw new Error("Inference worker returned an unexpected output path");
  }

  // An earlier attempt may have moved the file already. Then the WAV at the final path is checked
  // against the report, and the move is skipped.
  const wasPublished = existsSync(outputPath);
  const candidate = wasPublished ? outputPath : partialPath;
  const metadata = validateWaveFile(candidate);
  // Only stable-audio has to echo its seed: with 7 requested, a report of 8 or of none is refused.
  const seedMatches = job.kind !== "stable-audio" || report.seed === job.request.seed;
  if (!isAudioByteCount(report.bytes) || !seedMatches) {
    throw new InvalidWaveOutputError("Inference worker returned invalid Stable Audio metadata");
  }
  // Compared before the move, so a new WAV of 4,000 bytes reported as 4,096 stays at its partial
  // path.
  if (lstatSync(candidate).size !== report.bytes) {
    throw new InvalidWaveOutputError("Inference worker returned an incorrect output byte count");
  }
  if (!wasPublished) await moveIntoLibrary(partialPath, outputPath);
  return { outputPath, metadata };
}

async function announceVariation(kind: GeneratedAudioProjectKind) {
  void captureUsage("audio_generation_completed");
  try {
    await createNotification({
      level: "info",
      title: `${GENERATED_AUDIO_LABELS[kind]} variation ready`,
      message: "Your new variation is ready to play and edit in Tolmira.",
    });
  } catch (error) {
    // The job is already completed, so a failed notification is only reported and can't make the
    // completion fail.
    reportDiagnosticError("Creating generation-ready notification", error);
  }
}
