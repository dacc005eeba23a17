import { expect, it, onTestFinished } from "vitest";
import { isProcessAlive } from "../main/frame/process-groups";
import { runtimeDirectory } from "../main/mcp/private-files";
import { readRuntime } from "../main/mcp/runtime-record";
import { generationCall } from "../main/mcp/testing/calls";
import type { Application } from "./rig/application";
import { launch } from "./rig/launch";
import { connectMcpClient, enableMcp, type McpClient } from "./rig/mcp-client";
import { until } from "./rig/until";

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
  return readRuntime(runtimeDirectory(userData, true))?.pid ?? Number.NaN;
}

async function endLaunched(app: Application, signal: NodeJS.Signals) {
  const pid = recordedPid(app);
  if (isProcessAlive(pid)) process.kill(pid, signal);
  await until("the launched application to end", () => !isProcessAlive(pid));
}

it("opens the closed application once for two clients, and makes one sample for one request", async () => {
  const app = await launch();
  const server = await enableMcp(app);
  await app.quit();
  onTestFinished(() => endLaunched(app, "SIGKILL"));

  const clients = await Promise.all([clientOf(server), clientOf(server, "older")]);
  for (const client of clients) expect(await client.listTools()).toHaveLength(13);
  expect(isProcessAlive(recordedPid(app))).toBe(false);

  const request = generationCall("sample");
  const [first, second] = await Promise.all(clients.map((client) => client.call(request)));
  expect(second.job.id).toBe(first.job.id);
  await completed(clients[1], first.job.id);

  // Idle clients hold up no quit, and find the next run by themselves.
  await endLaunched(app, "SIGTERM");
  await app.start();
  expect((await app.api.get<{ samples: unknown[] }>("/api/samples")).samples).toHaveLength(1);
  const { projectId, variationId } = first.job;
  await clients[0].call({
    name: "open_project",
    arguments: { kind: "sample", projectId, variationId },
  });
  await app.mainWindow.waitForURL(`**/samples/${projectId}/editor?variation=${variationId}`);
});
