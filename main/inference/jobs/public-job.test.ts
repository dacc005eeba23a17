import { randomUUID } from "node:crypto";
import { beforeEach, describe, expect, it } from "vitest";
import { useTestDatabase } from "../../db/testing/test-database";
import { privateDataHome } from "../../storage/testing/private-data-home";
import { storedJob, storedVariation } from "../testing/stored-jobs";
import { insertInferenceJob } from "./job-store";
import { toPublicInferenceError, toPublicInferenceJob } from "./public-job";

const GENERIC = "Inference failed. Retry or check the application logs.";

it.each([
  [null, null, null],
  ["cancelled", "Cancelled", { code: "cancelled", message: "Cancelled" }],
  ["worker_failed", "at /Users/ada/x.py", { code: "worker_failed", message: GENERIC }],
  ["constructor", "", { code: "constructor", message: GENERIC }],
  ["Not a code.", "secret", { code: "inference_failed", message: GENERIC }],
  ["a".repeat(65), "secret", { code: "inference_failed", message: GENERIC }],
  [null, "secret", { code: "inference_failed", message: GENERIC }],
])("shows the stored error %s only as a fixed sentence", (errorCode, errorMessage, shown) => {
  expect(toPublicInferenceError({ errorCode, errorMessage })).toEqual(shown);
});

describe("a job", () => {
  useTestDatabase();
  beforeEach(() => privateDataHome());

  it("offers audio only when it is completed and its result is sound", async () => {
    const job = await storedJob({
      status: "completed",
      result: { bytes: 45, seed: 7, outPath: "/" },
    });
    const resultOf = (change: object) => toPublicInferenceJob({ ...job, ...change }).result;
    expect(resultOf({})).toEqual({ audioAvailable: true, bytes: 45, seed: 7 });
    expect(resultOf({ status: "interrupted" })).toBeNull();
    expect(resultOf({ result: { bytes: 44, seed: 7 } })).toBeNull();
    expect(resultOf({ result: { bytes: 45 } })).toBeNull();
  });

  it("of Lyria shows the user's own words, and can be cancelled only while it waits", async () => {
    const settings = {
      title: null,
      tempoBpm: 90,
      musicalKey: null,
      targetDurationSeconds: null,
      vocalArrangement: "accompanied",
      lyricsMode: "generated",
      lyricsText: "",
    } as const;
    const job = await insertInferenceJob({
      ...(await storedVariation()).owner,
      id: randomUUID(),
      kind: "lyria",
      modelId: "lyria-3.5",
      executionBackend: "gemini",
      providerModelId: "lyria-3.5",
      providerKeyFingerprint: "f".repeat(64),
      request: { prompt: "Musical direction: folk", originalPrompt: "folk", ...settings },
    });
    const shown = toPublicInferenceJob(job);
    expect(shown.request).toEqual({ prompt: "folk", ...settings });
    expect(shown.canCancel).toBe(true);
    expect(toPublicInferenceJob({ ...job, status: "running" }).canCancel).toBe(false);
  });
});
