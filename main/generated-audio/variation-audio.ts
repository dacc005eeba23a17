import { and, eq, inArray, isNull, or, type SQL } from "drizzle-orm";
import { NOW } from "../db/clock";
import { type Database, getDb } from "../db/database";
import { inferenceJobs as jobs } from "../db/schema";
import { readWaveMetadata, type WaveMetadata } from "../inference/artifacts/wave-files";
import type { InferenceJob } from "../inference/jobs/inference-job";
import type { StableAudioJobFinalization } from "../inference/registered-kind";
import type { GeneratedAudioKind } from "./kind";
import { touchProject } from "./project-edits";
import { validatedOutputPath } from "./stored-audio-paths";
import { ownerColumn } from "./variation-jobs";

const mayBeFinalized = or(
  inArray(jobs.status, ["dispatching", "running", "interrupted"]),
  // A request that Stability has accepted goes back to the queue at a restart, and may end there.
  and(eq(jobs.status, "queued"), eq(jobs.executionBackend, "stability")),
);

/** Completes the job and gives its variation the audio. False when the job has ended otherwise. */
export function finalizeJob(
  kind: GeneratedAudioKind,
  { jobId, outputPath, result, metadata }: StableAudioJobFinalization,
) {
  const { variations } = kind;
  return getDb().transaction(async (tx) => {
    const [variation] = await tx
      .select({ id: variations.id, projectId: variations.projectId })
      .from(jobs)
      .innerJoin(variations, eq(variations.id, ownerColumn(kind)))
      .where(and(eq(jobs.id, jobId), mayBeFinalized))
      .for("update", { of: jobs });
    if (!variation) return false;

    await tx
      .update(jobs)
      .set({
        status: "completed",
        progress: 1,
        outputPath,
        result,
        errorCode: null,
        errorMessage: null,
        finishedAt: NOW,
        updatedAt: NOW,
      })
      .where(eq(jobs.id, jobId));
    await recordAudio(kind, tx, variation, metadata);
    return true;
  });
}

/** Measures the audio of a job that was completed without its variation learning of it. */
export async function backfillAudio(kind: GeneratedAudioKind, job: InferenceJob) {
  const { id, modelId, outputPath, variationId, projectId } = job;
  if (!outputPath || !variationId || !projectId) return false;
  const { variations } = kind;
  const unmeasured = isNull(variations.sourceFrameCount);
  if ((await getDb().$count(variations, and(eq(variations.id, variationId), unmeasured))) === 0) {
    return false;
  }

  const metadata = readWaveMetadata(validatedOutputPath(kind, { id, modelId, outputPath }));
  await getDb().transaction((tx) =>
    recordAudio(kind, tx, { id: variationId, projectId }, metadata, unmeasured),
  );
  return true;
}

interface VariationRef {
  id: string;
  projectId: string;
}

/** The audio starts untrimmed, and the first variation to get any becomes the official one. */
async function recordAudio(
  kind: GeneratedAudioKind,
  tx: Database,
  { id, projectId }: VariationRef,
  { sampleRateHz, channelCount, frameCount }: WaveMetadata,
  onlyIf?: SQL,
) {
  const { variations } = kind;
  const officials = await tx.$count(
    variations,
    and(eq(variations.projectId, projectId), eq(variations.isOfficial, true)),
  );
  await tx
    .update(variations)
    .set({
      sourceSampleRateHz: sampleRateHz,
      sourceChannelCount: channelCount,
      sourceFrameCount: frameCount,
      trimStartFrame: 0,
      trimEndFrame: frameCount,
      ...(officials === 0 && { isOfficial: true }),
      updatedAt: NOW,
    })
    .where(and(eq(variations.id, id), onlyIf));
  await touchProject(kind, tx, projectId);
}
