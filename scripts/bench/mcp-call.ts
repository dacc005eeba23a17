// A client's poll of a generation through the helper, against reading that item over the local API.
import { generationCall } from "../../main/mcp/testing/calls";
import { Application } from "../../tests/rig/application";
import { setUpHome } from "../../tests/rig/homes";
import { connectMcpClient, enableMcp } from "../../tests/rig/mcp-client";
import { until } from "../../tests/rig/until";
import { buildApplication } from "../build/steps.mjs";
import { compare, printRatio } from "./support/measure";

await buildApplication();
const app = await new Application(await setUpHome()).start();
const client = await connectMcpClient(await enableMcp(app));
try {
  // The job's `id` and `projectId` lead to the same generation, one through the helper and the
  // other through the local API.
  const { job } = await client.call(generationCall("sample"));
  const poll = () => client.call({ name: "get_generation", arguments: { jobId: job.id } });
  // Measuring starts once the sample is complete, so all 200 rounds read a settled item and none
  // competes with the work of generating it.
  await until("the sample", async () => (await poll()).job.status === "completed");
  const { mcp, api } = await compare(
    { mcp: poll, api: () => app.api.get(`/api/samples/${job.projectId}`) },
    200,
  );
  printRatio("get_generation through the helper", mcp, api, 2);
} finally {
  // The client goes first, while the application that it talks to is still running.
  await client.close();
  await app.dispose();
}
