/*
 * These scenes picture the app with cloud generation on: keys in the settings, a composer with its
 * billing note, and a list of recent generations. Each one first changes the app through its API
 * and opens the page afterwards, so the page loads with that state already there. Each then waits
 * for, or opens, the part to be photographed.
 */
import { REQUESTS } from "../../../main/generated-audio/testing/requests";
import { STAND_IN_KEYS } from "../../../platform/cloud/cloud";
import { STABILITY_MODEL_ID } from "../../../shared/cloud-generation";
import { GENERATED_AUDIO_COLLECTIONS } from "../../../shared/generated-audio";
import { switchOnCloud } from "../../rig/cloud";
import { visit } from "../../rig/pages";
import type { Scene } from "../scene";

export const CLOUD_SCENES: Scene[] = [
  {
    name: "cloud-keys",
    async show(app) {
      await app.api.patch("/api/settings", { cloudGenerationEnabled: true });
      const page = await visit(app, "/settings");
      for (const [provider, key] of [
        ["stability", STAND_IN_KEYS.stability],
        ["gemini", "mistyped"],
      ]) {
        await page.locator(`#${provider}-api-key`).fill(`${key}`);
        await page.keyboard.press("Enter");
      }
      // Both keys must have been answered before the picture: the mistyped one shows this message,
      // the other one its credits.
      await page.getByText("Google rejected the API key.").waitFor();
      await page.getByRole("link", { name: /1,000 credits/ }).waitFor();
    },
    // A new window size moves the field, so it is centred again for each picture.
    arrange: (page) =>
      page
        .locator("#gemini-api-key")
        .evaluate((field) => field.scrollIntoView({ block: "center" })),
  },
  {
    name: "cloud-hero",
    async show(app) {
      await switchOnCloud(app);
      await app.api.delete("/api/models/stable-audio-3-medium");
      const page = await visit(app, "/songs");
      await page.getByText("billed to your").waitFor();
    },
  },
  {
    name: "cloud-generations",
    async show(app, cloud) {
      await switchOnCloud(app);
      // The outcomes are queued before the first post, so they are in place when the submissions
      // arrive.
      cloud.next("submission", { answer: { status: 402 } }, { cut: "before" }, { pending: true });
      await app.api.post("/api/samples", {
        ...REQUESTS.sample,
        modelId: "lyria-3-clip-preview",
        durationSeconds: null,
      });
      for (const kind of ["sound-fx", "tone", "sample"] as const) {
        const path = GENERATED_AUDIO_COLLECTIONS[kind];
        await app.api.post(`/api/${path}`, { ...REQUESTS[kind], modelId: STABILITY_MODEL_ID });
      }
      // Without this wait the page could open while requests are still under way.
      await app.process.until("the last request", () => cloud.requests.includes("result"));
      const page = await visit(app, "/samples");
      await page.getByRole("button", { name: "Open recent generations" }).click();
      await page.getByRole("dialog").getByRole("listitem").first().waitFor();
    },
  },
];
