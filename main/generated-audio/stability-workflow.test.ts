import { expect, it } from "vitest";
import { STABILITY_MODEL_ID } from "../../shared/cloud-generation";
import { useCloudEngine } from "../inference/testing/cloud-engine";
import { reply } from "../inference/testing/fake-sidecar";
import { eventually, QWEN_MODEL, queueIsEmpty } from "../inference/testing/test-engine";
import { installModels } from "../models/testing/installed-models";
import { requestOf } from "./testing/requests";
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
