import { execFileSync } from "node:child_process";
import { randomUUID } from "node:crypto";
import { rmSync, symlinkSync, writeFileSync } from "node:fs";
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { STABILITY_MODEL_ID } from "../../shared/cloud-generation";
import { SAMPLE_KIND } from "../generated-audio/samples/sample-projects";
import { storedTake } from "../generated-audio/testing/stored-takes";
import { TONE_KIND } from "../generated-audio/tones/tone-projects";
import { releaseLiveInference, reserveLiveInference } from "../inference/inference-lease";
import { fail, reply } from "../inference/testing/fake-sidecar";
import {
  ACCEPTED_BY_PROVIDER,
  ON_STABILITY,
  storedJob,
  storedVariation,
} from "../inference/testing/stored-jobs";
import {
  ended,
  generatedFiles,
  MUSIC_MODEL,
  QWEN_MODEL,
  useTestEngine,
} from "../inference/testing/test-engine";
import { waveBytes } from "../inference/testing/wave-bytes";
import { releaseLibraryRelocation, reserveLibraryRelocation } from "../library/relocation-guard";
import { releaseModelMutation, reserveModelMutation } from "../models/mutation-guard";
import { setApiKey } from "../storage/api-keys";
import { inferenceRouter } from "./inference";
import { serveRouter, type TestApi } from "./testing/serve-router";

const engine = useTestEngine({ models: [MUSIC_MODEL, QWEN_MODEL] });

let api: TestApi;
beforeEach(async () => {
  api = await serveRouter("/api/inference", inferenceRouter);
});

const AUDIO = { kind: "stable-audio", prompt: "rain" };
const TEXT = { kind: "qwen", modelId: QWEN_MODEL, prompt: "rain" };

const refusal = (status: number, error: string, code?: string) => ({
  status,
  body: { error, code },
});

it("takes a standalone job through failure, retry, listening and deletion", async () => {
  engine.sidecar.next(fail("boom", "at /private/worker.py"));
  const first = await api.post("", { ...AUDIO, title: " Rain ", seconds: "about 500 s", extra: 1 });
  expect(first).toMatchObject({
    status: 202,
    body: { modelId: MUSIC_MODEL, canCancel: true, request: { title: "Rain", seconds: 120 } },
  });
  await ended(first.body);

  const retried = await api.post(`/${first.body.id.toUpperCase()}/retry`);
  expect(retried.status).toBe(202);
  const { id } = await ended(retried.body);
  const { jobs } = (await api.get()).body;
  expect(jobs).toMatchObject([
    { id, result: { audioAvailable: true, seed: first.body.request.seed } },
    { status: "failed", error: { code: "boom" } },
  ]);
  expect(JSON.stringify(jobs)).not.toContain("/");
  expect((await api.post(`/${id}/cancel`)).body).toEqual(jobs[0]);

  const audio = await fetch(`${api.url}/${id}/audio`);
  expect(audio.headers.get("Content-Type")).toBe("audio/wav");
  expect(await api.delete(`/${id}`)).toEqual({ status: 200, body: { deleted: true } });
  expect(Buffer.from(await audio.arrayBuffer()).equals(waveBytes())).toBe(true);
  expect(generatedFiles()).toEqual([]);
  expect(await api.get(`/${id}`)).toEqual(refusal(404, "Job not found"));
});

it("lists only the audio jobs that a query asks for", async () => {
  const finishedOn = (day: string) => ({ status: "failed", finishedAt: new Date(day) }) as const;
  const old = await storedTake(SAMPLE_KIND, { job: finishedOn("2020-01-01") });
  const recent = await storedTake(TONE_KIND, {
    job: finishedOn("2020-03-01"),
    preparation: finishedOn("2020-03-01"),
  });
  const listed = async (query: string) =>
    (await api.get(`?${query}`)).body.jobs.map(({ id }: { id: string }) => id);

  expect(await listed("limit=5")).toEqual([recent.jobId, old.jobId]);
  expect(await listed("limit=1")).toEqual([recent.jobId]);
  expect(await listed("finishedSince=2020-02-01")).toEqual([recent.jobId]);
  expect(await listed(`variationIds=${old.variationId},${crypto.randomUUID()}`)).toEqual([
    old.jobId,
  ]);
  for (const query of ["limit=0", "finishedSince=soon", "variationIds=a"]) {
    expect((await api.get(`?${query}`)).status).toBe(400);
  }
});

it("lists an audio job with what is being done for it while it waits", async () => {
  const preparation = { status: "running", progress: 0.3 } as const;
  await storedTake(SAMPLE_KIND, { preparation });
  await storedJob({ status: "queued", ...ACCEPTED_BY_PROVIDER }, ON_STABILITY);
  const { jobs } = (await api.get("?limit=2")).body;
  expect(jobs).toMatchObject([{ status: "running" }, { status: "queued", preparation }]);
});

it("lets a named operation decide everything but the prompt", async () => {
  const free = { system: "Be brief", maxTokens: 9, temperature: 2, examples: [["a", "b"]] };
  const requestOf = async (operation: string | null) =>
    (await api.post("", { ...TEXT, ...free, operation })).body.request;
  const fixed = { maxTokens: 512, temperature: 0.3, examples: null };

  engine.sidecar.next(reply("Soft rain"));
  expect(await requestOf(null)).toMatchObject({ ...free, modelSize: "1.7B", currentTags: null });
  expect(await requestOf("prompt-enhancement")).toMatchObject({ ...fixed, maxTokens: 256 });
  expect(await requestOf("song-title")).toMatchObject({ maxTokens: 256, temperature: 0.8 });
  expect(await requestOf("sound-fx-preparation")).toMatchObject({ ...fixed, currentTags: [] });
  expect(await requestOf("tone-preparation")).toMatchObject({
    ...fixed,
    system: expect.stringContaining("ringtone"),
    currentTags: null,
  });
  const { id } = await ended((await api.get()).body.jobs.at(-1));
  expect((await api.get(`/${id}`)).body.result).toEqual({ text: "Soft rain" });
});

it("refuses a bad request with one sentence, and stores nothing", async () => {
  const pairs = (count: number, text = "a") => Array.from({ length: count }, () => [text, "b"]);
  const cases: [unknown, string][] = [
    [[], "kind must be stable-audio or qwen"],
    [{ ...AUDIO, prompt: " " }, "prompt must be a non-empty string"],
    [{ ...AUDIO, prompt: "a\0b" }, "prompt contains unsupported characters"],
    [{ ...AUDIO, title: "\ud800" }, "title contains unsupported characters"],
    [{ ...AUDIO, title: "a".repeat(121) }, "title must be at most 120 characters"],
    [{ ...AUDIO, negativePrompt: 1 }, "negativePrompt must be a string or null"],
    [{ ...AUDIO, seconds: true }, "seconds must be a number or string"],
    [{ ...AUDIO, cfg: "1" }, "cfg must be a number"],
    [{ ...AUDIO, musicalKey: "H" }, "musicalKey must be null or a supported musical key"],
    [{ ...AUDIO, tempoBpm: 0 }, "tempoBpm must be an integer between 1 and 999"],
    [{ ...AUDIO, steps: 51 }, "steps must be an integer between 1 and 50"],
    [{ ...AUDIO, seed: 2 ** 31 }, "seed must be an integer between -1 and 2147483647"],
    [{ ...AUDIO, modelId: "../x" }, "Unknown model"],
    [{ ...AUDIO, modelId: QWEN_MODEL }, `Generation not wired for model ${QWEN_MODEL}`],
    [{ ...AUDIO, modelId: "stable-audio-3-medium" }, "before generating"],
    [{ ...AUDIO, tags: ["All Samples"] }, "reserved"],
    [{ ...TEXT, modelId: MUSIC_MODEL }, "modelId must be a supported Qwen prompt-assist model"],
    [{ ...TEXT, modelId: "qwen3-4b-instruct-2507" }, "before using Qwen"],
    [{ ...TEXT, operation: "song-lyrics" }, "operation must be prompt-enhancement, "],
    [{ ...TEXT, temperature: 6 }, "temperature must be a finite number between 0 and 5"],
    [{ ...TEXT, examples: [["a"]] }, "Each example must be a [user, assistant] pair"],
    [{ ...TEXT, examples: pairs(33) }, "examples must contain at most 32 pairs"],
    [{ ...TEXT, examples: pairs(1, "a".repeat(8001)) }, "Each example string must be at most"],
  ];
  for (const [body, error] of cases) {
    expect
      .soft(await api.post("", body))
      .toMatchObject({ status: 400, body: { error: expect.stringContaining(error) } });
  }
  expect((await api.get()).body.jobs).toEqual([]);
});

it("refuses what a job's owner or status forbids", async () => {
  const owned = await storedJob({ status: "completed" }, (await storedVariation()).owner);
  const completed = await storedJob({ status: "completed" });
  const modelGone = await storedJob({ status: "failed" }, { modelId: "stable-audio-3-medium" });
  const submitted = await storedJob({ status: "running" }, ON_STABILITY);
  const inProject = (action: string) =>
    refusal(409, `Open the project to ${action} this project-linked variation`, "project_owned");

  expect(await api.post(`/${owned.id}/cancel`)).toEqual(inProject("cancel"));
  expect(await api.post(`/${owned.id}/retry`)).toEqual(inProject("retry"));
  expect(await api.delete(`/${owned.id}`)).toEqual(inProject("delete"));
  expect(await api.post(`/${completed.id}/retry`)).toEqual(
    refusal(400, "Only failed, cancelled, or interrupted jobs can be retried"),
  );
  expect(await api.post(`/${modelGone.id}/retry`)).toEqual(
    refusal(400, "The selected model is not currently installed"),
  );
  expect(await api.delete(`/${modelGone.id}`)).toEqual(
    refusal(404, "Completed audio job not found"),
  );
  expect((await api.post(`/${submitted.id}/cancel`)).body.code).toBe("cloud_job_not_cancellable");
  expect(await api.post(`/${randomUUID()}/cancel`)).toEqual(refusal(404, "Job not found"));
  expect((await api.get("/00000000-0000-0000-0000-000000000000/audio")).body.code).toBe(
    "invalid_id",
  );
});

it("serves no link, pipe, foreign file or other job's file as a job's audio", async () => {
  const other = await storedJob({ status: "completed" });
  writeFileSync(other.outputPath, waveBytes());
  const job = await storedJob({ status: "completed" });
  const impostor = await storedJob({ status: "completed", outputPath: other.outputPath });
  const notFound = refusal(404, "Completed audio job not found");

  expect(await api.get(`/${impostor.id}/audio`)).toEqual(notFound);
  for (const plant of [
    () => symlinkSync(other.outputPath, job.outputPath),
    () => execFileSync("mkfifo", [job.outputPath]),
    () => writeFileSync(job.outputPath, "Not audio at all"),
  ]) {
    plant();
    expect(await api.get(`/${job.id}/audio`)).toEqual(notFound);
    rmSync(job.outputPath);
  }
});

describe("admission", () => {
  it("yields to a live session before it reads the request", async () => {
    reserveLiveInference();
    onTestFinished(releaseLiveInference);
    const busy = (action: string) =>
      refusal(409, `Stop live inference before ${action}.`, "live_inference_busy");
    expect(await api.post("", {})).toEqual(busy("submitting a finite inference job"));
    expect(await api.get("/status")).toEqual(busy("starting the finite inference service"));
    expect(engine.sidecar.state).toBe("stopped");
  });

  it("waits for a move of the library and for a change of the model", async () => {
    reserveLibraryRelocation();
    const moving = await api.post("", AUDIO).finally(releaseLibraryRelocation);
    expect(moving).toMatchObject({ status: 503, body: { code: "library_relocating" } });

    reserveModelMutation(MUSIC_MODEL, true);
    onTestFinished(() => releaseModelMutation(MUSIC_MODEL, true));
    expect(await api.post("", AUDIO)).toEqual(
      refusal(409, "The selected model is being installed or removed", "model_busy"),
    );
  });

  it("refuses an installed model that this machine can't run", async () => {
    vi.stubEnv("TOLMIRA_MACHINE_PROFILE", "platform/machine/intel-16gb.json");
    onTestFinished(() => void vi.unstubAllEnvs());
    expect(await api.post("", AUDIO)).toEqual(
      refusal(422, "Requires Apple Silicon.", "incompatible_hardware"),
    );
  });

  it("asks for the cloud key, and then needs no installed model", async () => {
    const ask = () => api.post("", { ...AUDIO, modelId: STABILITY_MODEL_ID });
    expect(await ask()).toMatchObject({ status: 409, body: { code: "stability_key_missing" } });
    setApiKey("stability", "key");
    expect(await ask()).toMatchObject({ body: { executionBackend: "stability" } });
  });
});

it("reports the service's state without its reasons, and resumes a paused queue", async () => {
  engine.sidecar.canStart = false;
  await ended((await api.post("", AUDIO)).body);
  for (const down of [await api.get("/status"), await api.post("/status/retry")]) {
    expect(down).toMatchObject({
      status: 503,
      body: { sidecar: { state: "failed" }, error: "The local inference service is unavailable." },
    });
    expect(down.body.sidecar).not.toHaveProperty("lastError");
  }
  expect(await api.post("", AUDIO)).toEqual(
    refusal(503, "The local inference service is unavailable. Retry when the service is healthy."),
  );

  engine.sidecar.canStart = true;
  expect((await api.get("/status")).body).toMatchObject({
    sidecar: { state: "ready" },
    health: { status: "ok" },
    queue: { acceptingJobs: true, dispatchPaused: false, activeJobId: null },
  });
});
