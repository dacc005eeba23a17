import type { Application } from "../../rig/application";
import { makeSample, requestSample } from "../../rig/generations";
import { visit } from "../../rig/pages";
import { scriptSidecar } from "../../rig/sidecar-script";
import type { Scene } from "../scene";

export const TITLEBAR_SCENES: Scene[] = [
  { name: "titlebar-generations", show: (app) => showPanel(app, "Open recent generations") },
  { name: "titlebar-notifications", show: (app) => showPanel(app, "Open notifications") },
];

async function showPanel(app: Application, button: string) {
  const fail = { code: "out_of_memory", message: "The model ran out of memory." };
  scriptSidecar(app, { jobs: [{ promptIncludes: "choir", fail }] });
  for (const prompt of [
    "A very long description of distant bells across a frozen lake at dawn",
    "choir",
  ]) {
    await app.api.post("/api/inference", {
      kind: "stable-audio",
      modelId: "stable-audio-3-medium",
      prompt,
      seconds: 4,
    });
  }
  await makeSample(app);
  scriptSidecar(app, { jobs: [{ kind: "stable-audio", stall: true }] });
  await requestSample(app);
  const page = await visit(app, "/samples");
  await page.getByRole("button", { name: button }).click();
  await page.getByRole("dialog").getByRole("listitem").first().waitFor();
}
