/*
 * Builds job rows for tests and inserts them directly, bypassing the queue, so that a test can
 * start from a state which would be hard to reach by running jobs. A few overrides are completed
 * into a whole job, turned into a row, overlaid with raw column values and read back through the
 * job store. The exported constants are building blocks for jobs that run at the cloud provider.
 */
import { randomUUID } from "node:crypto";
import { STABILITY_MODEL_ID } from "../../../shared/cloud-generation";
import { getDb, getPglite } from "../../db/database";
import { inferenceJobs } from "../../db/schema";
import { insertWithId, PROJECT, SAMPLE_VARIATION } from "../../db/testing/rows";
import { prepareOutputPaths } from "../artifacts/generated-artifacts";
import type { NewInferenceJob, StableAudioJobRequest } from "../jobs/inference-job";
import { ownerDescriptor } from "../jobs/job-owners";
import { newRow } from "../jobs/job-rows";
import { requireInferenceJob } from "../jobs/job-store";

// Jobs in any state, put straight into the store.

type AudioJob = NewInferenceJob & { kind: "stable-audio" };
type Columns = Partial<typeof inferenceJobs.$inferInsert>;

const REQUEST: StableAudioJobRequest = {
  prompt: "rain",
  originalPrompt: null,
  title: null,
  seconds: 1,
  tempoBpm: null,
  musicalKey: null,
  steps: 8,
  seed: 7,
  cfg: 1,
  negativePrompt: null,
  weightsPath: "/weights",
  audioInputId: null,
  audioInputStrength: null,
  sigmaMax: 1,
};

/**
 * A job in the cloud has no weights on this machine, hence the null path.
 */
export const ON_STABILITY = {
  modelId: STABILITY_MODEL_ID,
  executionBackend: "stability",
  providerModelId: "stable-audio-3",
  providerKeyFingerprint: "f".repeat(64),
  request: { ...REQUEST, weightsPath: null },
} satisfies Partial<AudioJob>;

/**
 * The date is taken once, when the module loads, so jobs that use this constant share it.
 */
export const ACCEPTED_BY_PROVIDER = {
  providerRequestId: "a".repeat(64),
  providerSubmittedAt: new Date(),
} satisfies Columns;

export function newAudioJob(overrides: Partial<AudioJob> = {}): AudioJob {
  // Id and model are settled first because the output paths are derived from them. The overrides
  // are spread last, so paths given by a test replace the derived ones.
  const { id = randomUUID(), modelId = "stable-audio-3-small-music" } = overrides;
  const paths = prepareOutputPaths(ownerDescriptor(overrides)?.kind ?? null, modelId, id);
  return { id, kind: "stable-audio", modelId, request: REQUEST, ...paths, ...overrides };
}

/** Its two paths are certain to be there, which spares the tests a check. */
export async function storedJob(columns: Columns = {}, overrides: Partial<AudioJob> = {}) {
  // Raw columns win over what `newRow` derives, which allows states that a new job never has. The
  // id is read from the merged row below, so it may be overridden too.
  const row = { ...newRow(newAudioJob(overrides)), ...columns };
  await getDb().insert(inferenceJobs).values(row);
  const job = await requireInferenceJob(row.id);
  return { ...job, outputPath: `${job.outputPath}`, tempOutputPath: `${job.tempOutputPath}` };
}

/** A variation without jobs, of a new sample unless a project is given. */
export async function storedVariation({ projectId = "", ordinal = 1 } = {}) {
  // Passing the `projectId` of an earlier variation, with another ordinal, adds a second variation
  // to the same sample.
  const sampleId = projectId || (await insertWithId(getPglite(), "sample_projects", PROJECT));
  const sampleVariationId = await insertWithId(getPglite(), "sample_variations", {
    ...SAMPLE_VARIATION,
    sample_project_id: sampleId,
    ordinal,
  });
  return { projectId: sampleId, owner: { sampleVariationId } };
}
