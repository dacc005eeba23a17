import { join } from "node:path";
import { expect, it } from "vitest";
import { STABILITY_MODEL_ID } from "../../shared/cloud-generation";
import { temporaryFolder } from "../../tests/setup/temporary-folder";
import { useCloudEngine } from "../inference/testing/cloud-engine";
import { reply } from "../inference/testing/fake-sidecar";
import { eventually, QWEN_MODEL, queueIsEmpty } from "../inference/testing/test-engine";
import { installModels } from "../models/testing/installed-models";
import { setSetting } from "../storage/settings";
import { SAMPLE_KIND } from "./samples/sample-projects";
import { REQUESTS, requestOf } from "./testing/requests";
import { KINDS, projectOf } from "./testing/stored-takes";
import { cancelVariation, startWorkflow } from "./workflows";

const engine = useCloudEngine();

it.each(KINDS)("prepares a $id on this machine, and pays for the prepared prompt", async (kind) => {
  installModels(QWEN_MODEL);
  engine.sidecar.next(reply('{"title": "Night Keys", "prompt": "soft keys"}'));
  engine.cloud.next("submission", { pending: true });
  const workflow = { ...requestOf(kind.id), modelId: STABILITY_MODEL_ID };
  const { project, variationId } = await startWorkflow(kind, { workflow });
  await eventually(() => expect(engine.cloud.requests).toContain("result"));
  await expect(cancelVariation(kind, project.id, variationId)).rejects.toMatchObject({
    code: "cloud_job_not_cancellable",
  });

  engine.cloud.release();
  await queueIsEmpty();
  expect(engine.cloud.ledger).toMatchObject([
    { fields: { prompt: expect.stringContaining("Prompt: soft keys") } },
  ]);
  expect(await projectOf(kind, { projectId: project.id })).toMatchObject({
    title: "Night Keys",
    variations: [{ status: "completed", isOfficial: true, modelId: STABILITY_MODEL_ID }],
  });
});

it("makes do with the user's own words while the drive of the models is away", async () => {
  setSetting("activeModelStorageLocation", join(temporaryFolder(), "unplugged"));
  const workflow = { ...REQUESTS.sample, modelId: STABILITY_MODEL_ID };
  await startWorkflow(SAMPLE_KIND, { workflow });
  await queueIsEmpty();
  expect(engine.cloud.ledger).toMatchObject([
    { fields: { prompt: expect.stringContaining(workflow.prompt) } },
  ]);
});
