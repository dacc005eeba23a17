import { randomUUID } from "node:crypto";
import { chmodSync, existsSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { PassThrough } from "node:stream";
import { Client } from "@modelcontextprotocol/client";
import { StdioServerTransport } from "@modelcontextprotocol/server/stdio";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { temporaryFolder } from "../../tests/setup/temporary-folder";
import { getPglite } from "../db/database";
import { releaseLiveInference, reserveLiveInference } from "../inference/inference-lease";
import { listInferenceJobs } from "../inference/jobs/job-store";
import {
  eventually,
  generate,
  QWEN_MODEL,
  queueIsEmpty,
  useTestEngine,
} from "../inference/testing/test-engine";
import { createMcpSettingsRouter } from "../routes/settings-mcp";
import { serveRouter } from "../routes/testing/serve-router";
import { setMcpPreferences } from "../services/mcp-preferences";
import { setSetting } from "../storage/settings";
import { serveMcpConnector } from "./connector";
import { McpRuntime } from "./runtime";
import { readRuntime } from "./runtime-record";
import { answerOf, generationCall } from "./testing/calls";

const engine = useTestEngine({ models: ["stable-audio-3-medium", QWEN_MODEL] });
const ON = { enabled: true, allowCloud: false };
const OFF = { enabled: false, allowCloud: false };

/** A client that reaches the runtime as a real one does: through a connector and the socket. */
async function connected(preferences = ON) {
  await setMcpPreferences(preferences);
  const directory = join(temporaryFolder(), "mcp");
  const openProject = vi.fn(async () => {});
  const runtime = new McpRuntime({
    directory,
    userData: "/data",
    command: "helper",
    args: [],
    version: "1.0.0",
    openProject,
  });
  await runtime.initialize();

  const [input, output] = [new PassThrough(), new PassThrough()];
  const launch = () => Promise.reject(new Error("The application runs already."));
  const { signal } = new AbortController();
  const connector = serveMcpConnector({
    directory,
    version: "1.0.0",
    input,
    output,
    signal,
    launch,
  });
  const client = new Client({ name: "test", version: "1.0.0" });
  await client.connect(new StdioServerTransport(output, input));
  onTestFinished(() => connector.close().then(() => runtime.close()));

  const send = async (call: Parameters<Client["callTool"]>[0]) =>
    answerOf(await client.callTool(call));
  const call = (name: string, input?: Record<string, unknown>) => send({ name, arguments: input });
  return { runtime, directory, openProject, send, call };
}

describe("the tools", () => {
  it.each([
    ["sample", "sample", ["Dusty", "Funk"]],
    ["effect", "sound-fx", ["Door"]],
    ["tone", "tone", []],
    ["song", "song", []],
  ] as const)(
    "make a %s once however often it is asked for, and a further take",
    async (what, kind, tags) => {
      const { send, call, openProject } = await connected();
      const request = generationCall(what);
      const [first, repeated] = await Promise.all([send(request), send(request)]);
      const { id: jobId, projectId, variationId } = first.job;
      expect(repeated.job.id).toBe(jobId);
      expect(await send(generationCall(what, { ...request.arguments, seed: 8 }))).toMatchObject({
        code: "request_conflict",
      });

      await queueIsEmpty();
      expect(await call("get_generation", { jobId })).toMatchObject({
        job: {
          status: "completed",
          projectTitle: "From Afar",
          tags: tags.map((name) => ({ name })),
        },
        variation: { id: variationId },
        nextStep: "Use open_project to play or export this result in Tolmira.",
      });
      const further = { title: undefined, tags: undefined };
      await send(generationCall(what, { ...further, projectId }));
      expect(
        await send(generationCall(what, { ...further, projectId: randomUUID() })),
      ).toMatchObject({
        code: `${kind.replace("-", "_")}_not_found`,
      });
      await queueIsEmpty();
      expect((await listInferenceJobs()).map((job) => job.kind)).toEqual([
        "stable-audio",
        "stable-audio",
      ]);

      await call("open_project", { kind, projectId, variationId: variationId.toUpperCase() });
      expect(await call("open_project", { kind, projectId, variationId: jobId })).toMatchObject({
        code: "variation_not_found",
      });
      expect(openProject.mock.calls).toEqual([[{ kind, projectId, variationId }]]);
    },
  );

  it("cancel a generation, and retry it once for one requestId", async () => {
    const { send, call } = await connected();
    const held = engine.sidecar.holdNext();
    const jobId = (await send(generationCall("tone"))).job.id;
    await held.started;
    const retry = { jobId, requestId: randomUUID() };
    expect(await call("retry_generation", retry)).toMatchObject({ code: "not_retryable" });

    await call("cancel_generation", { jobId });
    await queueIsEmpty();
    expect(await call("get_generation", { jobId })).toMatchObject({
      job: { error: { message: "Cancelled" } },
      nextStep: expect.stringContaining("is over"),
    });
    const { job } = await call("retry_generation", retry);
    expect(job).toMatchObject({ retryOf: jobId });
    expect((await call("retry_generation", retry)).job.id).toBe(job.id);
    expect(await call("get_generation", { jobId })).toMatchObject({
      nextStep: expect.stringContaining(job.id),
    });
    await queueIsEmpty();
  });

  it("offer what may be used, and refuse the rest with a code", async () => {
    const { send, call } = await connected();
    const { models } = await call("get_generation_options", { kind: "sample" });
    expect(models.map(({ available }: { available: boolean }) => available)).toEqual([
      false,
      true,
      false,
      false,
      false,
    ]);

    const refusals = [
      await send(generationCall("sample", { modelId: "stable-audio-3-small-music" })),
      await send(generationCall("lyriaSong")),
      await send(generationCall("sample", { tags: ["Funk", "funk"] })),
      await call("get_generation", {
        jobId: (await generate({ modelId: "stable-audio-3-medium" })).id,
      }),
      await call("get_project", { kind: "song", projectId: randomUUID() }),
      await call("prepare_song_audio_input", {
        sampleProjectId: randomUUID(),
        variationId: randomUUID(),
      }),
      await call("list_projects"),
    ];
    expect(refusals.map(({ code }) => code)).toEqual([
      "model_unavailable",
      "mcp_cloud_disabled",
      "duplicate_tag_name",
      "generation_not_found",
      "project_not_found",
      "song_audio_input_sample_not_found",
      "invalid_parameters",
    ]);
    await expect(call("make_coffee")).rejects.toThrow("not found");
    await queueIsEmpty();

    reserveLiveInference();
    const refusal = await send(generationCall("sample"));
    releaseLiveInference();
    expect(refusal).toMatchObject({ code: "live_inference_busy" });

    setSetting("activeModelStorageLocation", join(temporaryFolder(), "unplugged"));
    expect(await send(generationCall("sample"))).toMatchObject({
      message: expect.stringContaining("model storage is unavailable. Reconnect it"),
    });
    const withoutDrive = await call("get_generation_options", { kind: "sample" });
    expect(withoutDrive.models).toHaveLength(models.length);
  });

  it("find titles by their letters, a page at a time", async () => {
    const { send, call } = await connected();
    for (const title of ["100% Rain", "1000 Rain", "Dry Spell"])
      await send(generationCall("tone", { title }));
    await queueIsEmpty();
    const find = async (input: object) => {
      const { items, nextOffset } = await call("list_projects", { kind: "tone", ...input });
      return [items.map(({ title }: { title: string }) => title), nextOffset];
    };
    expect(await find({ query: "0% r" })).toEqual([["100% Rain"], null]);
    expect(await find({ limit: 2 })).toEqual([["Dry Spell", "1000 Rain"], 2]);
    expect(await find({ query: "\0\ud800" })).toEqual([[], null]);
  });

  it("carry an answer of megabytes, and keep the connection through one that is too large", async () => {
    const { send, call, runtime } = await connected();
    const { projectId } = (await send(generationCall("tone"))).job;
    await queueIsEmpty();
    const readWithPromptOf = async (length: number) => {
      await getPglite().query("UPDATE inference_jobs SET prompt = repeat('x', $1)", [length]);
      return call("get_project", { kind: "tone", projectId });
    };
    expect(await readWithPromptOf(5_000_000)).toMatchObject({ code: "operation_failed" });
    expect((await runtime.view()).connections).toBe(1);
    expect(await readWithPromptOf(1_000_000)).toMatchObject({ project: { id: projectId } });
  });
});

describe("the runtime", () => {
  it("follows its switch without a restart, and says when it is stopping", async () => {
    const { runtime, directory, call } = await connected(OFF);
    const api = await serveRouter("/api/settings/mcp", createMcpSettingsRouter(runtime));
    const ask = () => call("list_song_audio_inputs");
    expect(await ask()).toBe("Enable MCP in Tolmira Settings, then try the tool again.");
    for (const body of [
      { enabled: true },
      { ...ON, enabled: "true" },
      { ...ON, more: 1 },
      undefined,
    ]) {
      expect(await api.patch("", body)).toMatchObject({
        status: 400,
        body: { code: "validation" },
      });
    }

    expect((await api.patch("", ON)).body).toMatchObject({ status: "ready", connections: 0 });
    expect(await ask()).toEqual({ items: [], nextOffset: null });
    const socketPath = readRuntime(directory)?.socketPath ?? "";
    expect((await api.patch("", OFF)).body).toMatchObject({ status: "disabled", connections: 0 });
    expect([await ask(), existsSync(dirname(socketPath))]).toEqual([
      expect.stringMatching(/^Enable/),
      false,
    ]);

    await runtime.update(ON);
    runtime.quiesce();
    expect(await ask()).toMatchObject({ code: "mcp_stopping" });
    expect((await api.get()).body).toMatchObject({ status: "stopping", connections: 1 });
  });

  it("puts the switches back when it can't listen, and starts all the same", async () => {
    const deep = join(temporaryFolder(), "x".repeat(100));
    mkdirSync(deep);
    const { runtime } = await connected(OFF);
    vi.stubEnv("TMPDIR", deep);
    onTestFinished(() => void vi.unstubAllEnvs());
    await expect(runtime.update({ enabled: true, allowCloud: true })).rejects.toThrow("too long");
    expect(await runtime.view()).toMatchObject({ ...OFF, status: "disabled" });

    await setMcpPreferences(ON);
    await runtime.initialize();
    expect(await runtime.view()).toMatchObject({ enabled: true, status: "disabled" });
  });

  it("comes up in a folder that an unpacked backup has left open to others", async () => {
    const { runtime, directory } = await connected();
    chmodSync(directory, 0o755);
    await runtime.initialize();
    await runtime.update(ON);
    expect((await runtime.view()).status).toBe("ready");
  });

  it("listens anew when its socket was cleaned away, and writes a spoilt record again", async () => {
    vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
    onTestFinished(() => void vi.useRealTimers());
    const { runtime, directory, call } = await connected();
    rmSync(dirname(readRuntime(directory)?.socketPath ?? ""), { recursive: true });
    vi.advanceTimersByTime(10_000);
    await eventually(async () => expect((await runtime.view()).status).toBe("ready"));
    expect(await call("list_song_audio_inputs")).toMatchObject({ items: [] });

    writeFileSync(join(directory, "runtime.json"), "{");
    vi.advanceTimersByTime(10_000);
    await eventually(async () => expect(readRuntime(directory)).not.toBeNull());
  });
});
