import { randomUUID } from "node:crypto";
import { beforeEach, describe, expect, it } from "vitest";
import { getDb } from "../../db/database";
import { useTestDatabase } from "../../db/testing/test-database";
import { sampleTags } from "../../generated-audio/tags";
import { privateDataHome } from "../../storage/testing/private-data-home";
import {
  ACCEPTED_BY_PROVIDER,
  newAudioJob,
  ON_STABILITY,
  storedJob,
  storedVariation,
} from "../testing/stored-jobs";
import {
  claimArtifactFinalizationRepair,
  claimNextInferenceJob,
  IN_FLIGHT,
  insertInferenceJob,
  requireInferenceJob,
  updateInferenceJob,
} from "./job-store";
import { cancelJobsForShutdown, recoverInterruptedJobs } from "./status-repair";

useTestDatabase();
beforeEach(() => privateDataHome());

const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000);
const written = (minutes: number) => ({
  createdAt: minutesAgo(minutes),
  updatedAt: minutesAgo(minutes),
});
const names = (tags: { name: string }[]) => tags.map(({ name }) => name);

it("claims each job once, in the order of the last write, and never a blocked one", async () => {
  const rewritten = await storedJob(written(3));
  const plain = await storedJob(written(2));
  await storedJob(written(9), { blockedByJobId: plain.id });
  await updateInferenceJob(rewritten.id, {});

  const claims = await Promise.all([1, 2, 3].map(() => claimNextInferenceJob()));
  expect(claims.map((job) => job?.id)).toEqual([plain.id, rewritten.id, undefined]);
  expect(claims[0]).toMatchObject({ status: "dispatching", progress: 0.01 });
});

it("patches only what is given, and only from the statuses named", async () => {
  const { id } = await storedJob({ status: "cancelling", errorCode: "a", errorMessage: "b" });
  expect(await updateInferenceJob(id, { status: "failed", onlyIfStatuses: IN_FLIGHT })).toBeNull();
  expect(await updateInferenceJob(id, { errorCode: null, onlyIfStatuses: [] })).toMatchObject({
    status: "cancelling",
    errorCode: null,
    errorMessage: "b",
    finishedAt: null,
  });
});

it("reads a job with its project's tags, which skip those it has and stop at five", async () => {
  const { owner, projectId } = await storedVariation();
  const job = await insertInferenceJob(newAudioJob(owner));
  const link = (...tags: string[]) =>
    getDb().transaction((tx) => sampleTags.link(tx, projectId, sampleTags.normalizeNames(tags)));

  await link("Pad", "dark", "Warm");
  expect(names((await requireInferenceJob(job.id)).tags)).toEqual(["dark", "Pad", "Warm"]);
  expect(names(await link("PAD", "Lo-Fi", "Airy", "Sixth")).sort()).toEqual(["Airy", "Lo-Fi"]);
  const read = await requireInferenceJob(job.id);
  expect(read).toMatchObject({ projectKind: "sample", projectId, projectTitle: "Rain" });
  expect(names(read.tags)).toEqual(["Airy", "dark", "Lo-Fi", "Pad", "Warm"]);
});

describe("a retry", () => {
  it("is numbered after the variation's latest attempt, and refused for any other", async () => {
    const { owner, projectId } = await storedVariation();
    const first = await storedJob({ status: "failed" }, owner);
    const latest = await storedJob({ status: "cancelled", attempt: 4 }, owner);
    const retry = ({ id }: { id: string }) =>
      insertInferenceJob(newAudioJob({ ...owner, retryOf: id, attempt: 1 }));
    await expect(retry(first)).rejects.toMatchObject({ code: "variation_not_retryable" });

    const sibling = await storedJob({}, (await storedVariation({ projectId, ordinal: 2 })).owner);
    await expect(retry(latest)).rejects.toMatchObject({ code: "variation_workflow_active" });

    await updateInferenceJob(sibling.id, { status: "completed" });
    expect(await retry(latest)).toMatchObject({ attempt: 5, retryOf: latest.id });
  });

  it("of a variation that has been deleted is refused", async () => {
    await expect(
      insertInferenceJob(newAudioJob({ sampleVariationId: randomUUID() })),
    ).rejects.toMatchObject({ status: 409, message: "Sample variation no longer exists" });
  });

  it("claims a repair once, and only of a failed finalization", async () => {
    const claim = ({ id }: { id: string }) => claimArtifactFinalizationRepair(id);
    const job = await storedJob({
      status: "interrupted",
      errorCode: "artifact_finalization_failed",
    });
    const other = await storedJob({ status: "interrupted", errorCode: "app_restarted" });
    expect(await Promise.all([job, job, other].map(claim))).toEqual([true, false, false]);
    expect(await requireInferenceJob(job.id)).toMatchObject({ status: "running", errorCode: null });
  });
});

it.each([
  {
    after: "a crash",
    repair: recoverInterruptedJobs,
    local: ["queued null", "interrupted app_restarted", "cancelled cancelled"],
  },
  {
    after: "a quit",
    repair: cancelJobsForShutdown,
    local: ["cancelled app_quit", "cancelled app_quit", "cancelled app_quit"],
  },
])("repairs the statuses after $after, and never submits twice", async ({ repair, local }) => {
  const accepted = await storedJob(
    { status: "running", ...ACCEPTED_BY_PROVIDER, createdAt: minutesAgo(5) },
    ON_STABILITY,
  );
  const jobs = [
    await storedJob({ status: "queued" }),
    await storedJob({ status: "running" }),
    await storedJob({ status: "cancelling" }),
    await storedJob({ status: "completed" }),
    await storedJob({ status: "dispatching" }, ON_STABILITY),
    accepted,
  ];
  await repair();
  const repaired = await Promise.all(jobs.map(({ id }) => requireInferenceJob(id)));
  expect(repaired.map(({ status, errorCode }) => `${status} ${errorCode}`)).toEqual([
    ...local,
    "completed null",
    "interrupted stability_submission_ambiguous",
    "queued null",
  ]);
  expect((await claimNextInferenceJob())?.id).toBe(accepted.id);
});
