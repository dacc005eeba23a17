import { beforeEach, describe, expect, it } from "vitest";
import { useTestDatabase } from "../db/testing/test-database";
import { ownerReference } from "../inference/jobs/job-owners";
import { insertInferenceJob } from "../inference/jobs/job-store";
import { ACCEPTED_BY_PROVIDER, newAudioJob, ON_STABILITY } from "../inference/testing/stored-jobs";
import { privateDataHome } from "../storage/testing/private-data-home";
import { promoteOfficialVariation, renameProject, updateVariationTrim } from "./project-edits";
import { listProjects } from "./project-views";
import { getSampleProject, SAMPLE_KIND } from "./samples/sample-projects";
import { getSoundFxProject, SOUND_FX_KIND } from "./sound-fx/sound-fx-projects";
import { requestOf } from "./testing/requests";
import {
  changeJob,
  finishedTake,
  KINDS,
  METADATA,
  projectOf,
  storedLyriaTake,
  storedTake,
} from "./testing/stored-takes";
import { getToneProject, TONE_KIND } from "./tones/tone-projects";
import { finalizeJob } from "./variation-audio";

useTestDatabase();
beforeEach(() => privateDataHome());

const keysOf = (view: object | null | undefined) => Object.keys(view ?? {}).join(" ");
const AUDIO = "sourceSampleRateHz sourceChannelCount sourceFrameCount trim";
const STATE = `ordinal isOfficial ${AUDIO} preparationJobId preparationStatus preparationProgress generationJobId retryOfJobId status progress prompt originalPrompt modelId seconds`;
const HEAD = "id title initialUserPrompt officialVariationId latestVariationId previewVariation";

it.each([
  {
    kind: SAMPLE_KIND,
    get: getSampleProject,
    project: `${HEAD} tempoBpm status variationCount tags createdAt updatedAt variations`,
    preview: `id generationType playbackIntent completedGenerationJobId ${AUDIO}`,
    variation: `id sampleProjectId ${STATE} targetDurationSeconds vocalArrangement lyricsMode lyricsText generatedText tempoBpm musicalKey seed resolvedSeed sampleRecipe error createdAt updatedAt`,
  },
  {
    kind: SOUND_FX_KIND,
    get: getSoundFxProject,
    project: `${HEAD} status variationCount tags createdAt updatedAt variations`,
    preview: `id style playbackIntent completedGenerationJobId ${AUDIO}`,
    variation: `id soundFxProjectId ${STATE} seed resolvedSeed soundFxRecipe error createdAt updatedAt`,
  },
  {
    kind: TONE_KIND,
    get: getToneProject,
    project: `${HEAD} tempoBpm status variationCount createdAt updatedAt variations`,
    preview: `id generationType completedGenerationJobId ${AUDIO}`,
    variation: `id toneProjectId ${STATE} tempoBpm musicalKey seed resolvedSeed generationType toneRecipe error createdAt updatedAt`,
  },
])(
  "shows a $kind.id with its own members, and its recipe as it was resolved",
  async ({ kind, get, ...keys }) => {
    const project = await get((await finishedTake(kind)).projectId);
    expect({
      project: keysOf(project),
      preview: keysOf(project?.previewVariation),
      variation: keysOf(project?.variations[0]),
    }).toEqual(keys);

    const { resolveRecipe }: (typeof KINDS)[number] = kind;
    const recipeMembers = JSON.stringify(resolveRecipe(requestOf(kind.id), 7)).slice(0, -1);
    expect(JSON.stringify(project)).toContain(`Recipe":${recipeMembers}`);
  },
);

describe.each(KINDS)("the library of a $id", (kind) => {
  it("previews the official take, tells the state of the latest, and lists what the view shows", async () => {
    const first = await storedTake(kind, { job: { status: "failed" } });
    const { projectId } = first;
    const second = await finishedTake(kind, projectId);
    await finishedTake(kind, projectId);
    const fourth = await storedTake(kind, { projectId, preparation: { status: "running" } });
    for (const name of ["beta 2", "Beta", "alpha"]) {
      await kind.tags?.assign(projectId, (await kind.tags.create(name)).id);
    }

    const { variations, ...summary } = await projectOf(kind, first);
    expect(summary).toMatchObject({
      officialVariationId: second.variationId,
      latestVariationId: fourth.variationId,
      previewVariation: { id: second.variationId, completedGenerationJobId: second.jobId },
      status: "queued",
      variationCount: 4,
      ...(kind.tags && { tags: [{ name: "alpha" }, { name: "Beta" }, { name: "beta 2" }] }),
    });
    expect(variations).toMatchObject([
      { ordinal: 1, trim: null, resolvedSeed: null, preparationJobId: null },
      { ordinal: 2, isOfficial: true, trim: { startFrame: 0, endFrame: 4410 }, resolvedSeed: 7 },
      { ordinal: 3, isOfficial: false },
      { ordinal: 4, preparationJobId: fourth.preparationJobId, preparationStatus: "running" },
    ]);
    expect(JSON.stringify(await listProjects(kind))).toBe(JSON.stringify([summary]));
  });

  it("is ordered by the last change, which a trim is not", async () => {
    const [older, newer] = [await finishedTake(kind), await finishedTake(kind)];
    const top = async () => (await listProjects(kind))[0]?.id;

    await updateVariationTrim(kind, older.projectId, older.variationId, {
      startFrame: 1,
      endFrame: 2,
    });
    expect(await top()).toBe(newer.projectId);
    await promoteOfficialVariation(kind, older.projectId, older.variationId);
    expect(await top()).toBe(older.projectId);
    await renameProject(kind, newer.projectId, "Renamed");
    expect(await top()).toBe(newer.projectId);
    await storedTake(kind, { projectId: older.projectId });
    expect(await top()).toBe(older.projectId);
  });
});

it("shows a variation's latest attempt, which runs once Stability has accepted it", async () => {
  const take = await storedTake(TONE_KIND, { job: { status: "failed", errorCode: "x" } });
  const owner = ownerReference("tone", take.variationId);
  const retry = await insertInferenceJob(
    newAudioJob({ ...ON_STABILITY, ...owner, retryOf: take.jobId }),
  );
  await changeJob(retry.id, { ...ACCEPTED_BY_PROVIDER, result: { seed: 1.5 } });

  expect(await projectOf(TONE_KIND, take)).toMatchObject({
    status: "running",
    tempoBpm: 120,
    variations: [
      { generationJobId: retry.id, retryOfJobId: take.jobId, error: null, resolvedSeed: 1.5 },
    ],
  });
  expect(await listProjects(TONE_KIND)).toMatchObject([{ status: "queued" }]);

  const audio = { jobId: retry.id, outputPath: "/a.wav", result: {}, metadata: METADATA };
  expect(await finalizeJob(SAMPLE_KIND, audio)).toBe(false);
  expect(await finalizeJob(TONE_KIND, audio)).toBe(true);
});

it("gives audio only to a job that is under way or was interrupted", async () => {
  const statuses = [
    "queued",
    "dispatching",
    "running",
    "cancelling",
    "completed",
    "failed",
    "cancelled",
    "interrupted",
  ] as const;
  const finalized = [];
  for (const status of statuses) {
    const take = await storedTake(TONE_KIND, { job: { status } });
    const accepted = await finalizeJob(TONE_KIND, { ...take, result: {}, metadata: METADATA });
    expect((await projectOf(TONE_KIND, take)).officialVariationId !== null).toBe(accepted);
    if (accepted) finalized.push(status);
  }
  expect(finalized).toEqual(["dispatching", "running", "interrupted"]);
});

it("shows a Lyria sample with its direction and the length that its audio has", async () => {
  const clip = await storedLyriaTake("lyria-3-clip-preview");
  const song = await storedLyriaTake("lyria-3.5");
  expect((await projectOf(SAMPLE_KIND, clip)).variations).toMatchObject([
    { prompt: "Prompt: choir", seconds: 30, seed: null, tempoBpm: 120, lyricsText: "la la" },
  ]);

  await changeJob(song.jobId, { status: "running" });
  await finalizeJob(SAMPLE_KIND, { ...song, result: {}, metadata: METADATA });
  expect((await projectOf(SAMPLE_KIND, song)).variations).toMatchObject([
    { seconds: 0.1, sampleRecipe: { durationSeconds: null, seed: null, lyricsMode: "custom" } },
  ]);
});
