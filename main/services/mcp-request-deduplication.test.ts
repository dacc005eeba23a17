/*
 * Tests that one request id leads to at most one job, using the real job store so that the
 * identity is recorded along with the job. The tests share one `requestId` and depend on starting
 * with an empty database.
 */
import { createHash, randomUUID } from "node:crypto";
import { beforeEach, expect, it } from "vitest";
import { getDb } from "../db/database";
import { inferenceJobs } from "../db/schema";
import { useTestDatabase } from "../db/testing/test-database";
import { insertInferenceJob, listInferenceJobs } from "../inference/jobs/job-store";
import { newAudioJob } from "../inference/testing/stored-jobs";
import { privateDataHome } from "../storage/testing/private-data-home";
import { deduplicateMcpRequest, mcpRequestIdentity } from "./mcp-request-deduplication";

useTestDatabase();
beforeEach(() => privateDataHome());

const requestId = randomUUID();

/**
 * `create` hands the identity to the job insert, as `deduplicateMcpRequest` requires; without it
 * no later call could be recognised.
 */
function generate(prompt: string, tool = "generate_sample") {
  const mcpRequest = mcpRequestIdentity(tool, { requestId, prompt });
  return deduplicateMcpRequest(mcpRequest, async () => {
    const job = await insertInferenceJob(newAudioJob({ submissionSource: "mcp", mcpRequest }));
    return job.id;
  });
}

it("digests the call with its members sorted at every depth", () => {
  // JavaScript enumerates the keys 9 and 10 in numeric order, whereas the canonical text sorts
  // them as strings, "10" before "9". The undefined member vanishes, and the array keeps its
  // order.
  const input = { z: [{ b: 1.5, a: "é\n" }, 2], 9: 1, 10: null, absent: undefined, requestId: "r" };
  const canonical =
    '{"input":{"10":null,"9":1,"requestId":"r","z":[{"a":"é\\n","b":1.5},2]},"tool":"t"}';
  expect(mcpRequestIdentity("t", input).digest).toBe(
    createHash("sha256").update(canonical).digest("hex"),
  );
});

it("makes one job of identical calls, at the same moment or later", async () => {
  // The simultaneous pair can both find the id unused; the one whose insert is refused then looks
  // up the winner's job. The third call finds it at the first lookup.
  const ids = [
    ...(await Promise.all([generate("rain"), generate("rain")])),
    await generate("rain"),
  ];
  const jobs = await listInferenceJobs();
  expect(jobs).toHaveLength(1);
  expect(ids).toEqual(ids.map(() => jobs[0]?.id));
});

it("never lets a request id serve another call, or generate again after a deletion", async () => {
  // Same id, different prompt: the digests differ, so the loser's second lookup raises a conflict
  // and doesn't return the other call's job.
  const [, rival] = await Promise.allSettled([generate("rain"), generate("snow")]);
  expect(rival).toMatchObject({ reason: { code: "request_conflict" } });
  await expect(generate("rain", "generate_tone")).rejects.toMatchObject({
    code: "request_conflict",
  });

  // Deleting the job leaves the request's record behind with a null job id, so the id stays used.
  await getDb().delete(inferenceJobs);
  await expect(generate("rain")).rejects.toMatchObject({ code: "request_removed" });
});

it("leaves the id of a refused call free", async () => {
  // This identity has no prompt, so its digest differs from that of `generate("rain")`. Had the
  // refused call left a record, the last call would end in a conflict.
  const identity = mcpRequestIdentity("generate_sample", { requestId });
  const refused = deduplicateMcpRequest(identity, () => Promise.reject(new Error("No model")));
  await expect(refused).rejects.toThrow("No model");
  await expect(generate("rain")).resolves.toBeTypeOf("string");
});
