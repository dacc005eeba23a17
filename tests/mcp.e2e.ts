/*
 * Lets MCP clients work the application while it is closed, so that a call from a client has to
 * open it. A process opened that way is not a child of the test, so it is found by its recorded
 * pid and ended by signal. The tests send the same request twice, at once or across a kill, and
 * expect one job, one sample or one bill.
 */
import { expect, it, onTestFinished } from "vitest";
import { isProcessAlive } from "../main/frame/process-groups";
import { runtimeDirectory } from "../main/mcp/private-files";
import { readRuntime } from "../main/mcp/runtime-record";
import { generationCall } from "../main/mcp/testing/calls";
import { STABILITY_MODEL_ID } from "../shared/cloud-generation";
import type { Application } from "./rig/application";
import { launchWithCloud, switchOnCloud } from "./rig/cloud";
import { launch } from "./rig/launch";
import { connectMcpClient, enableMcp, type McpClient } from "./rig/mcp-client";
import { until } from "./rig/until";

/**
 * Must be called within a running test, which then closes the client whether it passes or fails.
 */
async function clientOf(...args: Parameters<typeof connectMcpClient>) {
  const client = await connectMcpClient(...args);
  onTestFinished(() => client.close());
  return client;
}

function completed(client: McpClient, jobId: string) {
  const status = async () =>
    (await client.call({ name: "get_generation", arguments: { jobId } })).job?.status;
  return expect.poll(status, { timeout: 90_000 }).toBe("completed");
}

/** The application that a helper has launched is nobody's child: only its record tells of it. */
function recordedPid({ userData }: Application) {
  // Without a record the pid is NaN, which belongs to no process.
  return readRuntime(runtimeDirectory(userData, true))?.pid ?? Number.NaN;
}

async function endLaunched(app: Application, signal: NodeJS.Signals) {
  // The pid is read once, before the signal, so the wait watches the same process even if the
  // record goes.
  const pid = recordedPid(app);
  if (isProcessAlive(pid)) process.kill(pid, signal);
  await until("the launched application to end", () => !isProcessAlive(pid));
}

it("opens the closed application once for two clients, and makes one sample for one request", async () => {
  const app = await launch();
  const server = await enableMcp(app);
  await app.quit();
  // Registered before a client can launch anything, so a failing test leaves no process behind.
  onTestFinished(() => endLaunched(app, "SIGKILL"));

  const clients = await Promise.all([clientOf(server), clientOf(server, "older")]);
  for (const client of clients) expect(await client.listTools()).toHaveLength(13);
  // Connecting and listing the tools must not open the application; the first real call does.
  expect(isProcessAlive(recordedPid(app))).toBe(false);

  const request = generationCall("sample");
  const [first, second] = await Promise.all(clients.map((client) => client.call(request)));
  expect(second.job.id).toBe(first.job.id);
  // The second client asks for the job under the id that the first one was given.
  await completed(clients[1], first.job.id);

  // Idle clients hold up no quit, and find the next run by themselves.
  await endLaunched(app, "SIGTERM");
  // Started by the rig again, because the checks below need its API and window.
  await app.start();
  expect((await app.api.get<{ samples: unknown[] }>("/api/samples")).samples).toHaveLength(1);
  const { projectId, variationId } = first.job;
  await clients[0].call({
    name: "open_project",
    arguments: { kind: "sample", projectId, variationId },
  });
  await app.mainWindow.waitForURL(`**/samples/${projectId}/editor?variation=${variationId}`);
});

it("bills once for a cloud request that is repeated across a kill, and lets a song follow it", async () => {
  const { app, cloud } = await launchWithCloud();
  await switchOnCloud(app);
  const client = await clientOf(await enableMcp(app, { allowCloud: true }));
  const request = generationCall("sample", { modelId: STABILITY_MODEL_ID });
  const { job } = await client.call(request);
  await completed(client, job.id);
  await app.kill();
  onTestFinished(() => endLaunched(app, "SIGKILL"));

  // Repeated after the kill, the request must find the stored job again. A new one would add a
  // second "stability" entry to the ledger below.
  expect((await client.call(request)).job.id).toBe(job.id);
  // The launched application has found the keys and the providers' address again.
  await completed(client, (await client.call(generationCall("lyriaSample"))).job.id);
  expect(cloud.ledger.map(({ provider }) => provider)).toEqual(["stability", "gemini"]);

  const source = { sampleProjectId: job.projectId, variationId: job.variationId };
  const { audioInput } = await client.call({ name: "prepare_song_audio_input", arguments: source });
  const song = await client.call(
    generationCall("song", { audioInputId: audioInput.id, audioInputStrength: 0.5 }),
  );
  await completed(client, song.job.id);
});
