/*
 * Scenes of the editor, in which a sound is trimmed, and of its takes. They start from a generated
 * sample, from a seeded one, or from a sample whose waveform request fails. Generated takes are
 * steered by scripts for the sidecar, each set just before the request it is meant for.
 */
import { waveBytes } from "../../../main/inference/testing/wave-bytes";
import { drag, handle, openSample } from "../../editor/editor-page";
import type { Application } from "../../rig/application";
import { finishedSample, requestSample } from "../../rig/generations";
import { seedLibrary, sine } from "../../rig/library-seeder";
import { answerInstead, visit } from "../../rig/pages";
import { scriptSidecar } from "../../rig/sidecar-script";
import type { Scene } from "../scene";

export const EDITOR_SCENES: Scene[] = [
  {
    name: "editor-trimmed",
    async show(app) {
      const page = await showTakes(app);
      await page.getByRole("img", { name: "Variation 1" }).click();
      await drag(page, "left", 0.13);
      await drag(page, "right", -0.25);
      await page.getByRole("button", { name: "Loop playback" }).click();
      await page.locator("[data-slot=timeline]").click();
      await page.keyboard.press("Tab");
      // The Tab press makes the keyboard the last input, so the browser draws the focus ring on a
      // handle that is focused by script.
      await handle(page, "right").focus();
    },
  },
  { name: "editor-waiting", show: showTakes },
  {
    name: "editor-mono-zoomed",
    async show(app) {
      await app.quit();
      await seedLibrary(app, [{ title: "Rim shots", audio: monoHits(), trimSeconds: [1, 7] }]);
      // The window is taken from the new start, since the earlier one closed with the app.
      const page = (await app.start()).mainWindow;
      await openSample(app, "Rim shots");
      await page.getByRole("button", { name: "Zoom in" }).click({ clickCount: 5 });
    },
    async arrange(page) {
      // Ends what Enter on the handle opened for the previous picture.
      await page.keyboard.press("Escape");
      await handle(page, "left").press("Enter");
    },
  },
  {
    name: "editor-failed",
    async show(app) {
      const { projectPath } = await finishedSample(app, await requestSample(app));
      // Only the peaks are refused, and before the visit; the sample itself is real. Taking "/api"
      // out of its path gives the address of its page.
      await answerInstead(app.mainWindow, "/peaks?*", {}, 404);
      const page = await visit(app, `${projectPath.replace("/api", "")}/editor`);
      await page.getByRole("button", { name: "Retry" }).waitFor();
    },
  },
];

/** Two finished takes, one that failed, and one at work. */
async function showTakes(app: Application) {
  const page = await visit(app, "/samples");
  const generateAgain = () => page.getByRole("button", { name: "Generate variation" }).click();
  await page.getByText("Ready").waitFor();
  await page.locator("span:text-is('Try') + button").click();
  await page.getByRole("button", { name: "Generate", exact: true }).click();
  await generateAgain();
  await page.getByLabel("Trim start for Variation 2").waitFor();
  const fail = { code: "out_of_memory", message: "The model ran out of memory." };
  // Set only once both earlier takes are finished, or the failure could strike one of them.
  scriptSidecar(app, { jobs: [{ kind: "stable-audio", fail }] });
  await generateAgain();
  await page.getByRole("article").getByText("Failed", { exact: true }).waitFor();
  scriptSidecar(app, { jobs: [{ kind: "stable-audio", stall: true }] });
  await generateAgain();
  // The stalled job must have got past zero, so that the picture shows some progress.
  await page.getByText(/Running · [1-9]/).waitFor();
  return page;
}

function monoHits() {
  const sampleRateHz = 44_100;
  // Eight seconds are 352,800 frames. The decay starts afresh each half second, which gives 16
  // hits, each falling from 30,000 to about 330 and staying inside the 16-bit limit of 32,767.
  const samples = Int16Array.from({ length: 8 * sampleRateHz }, (_, frame) => {
    const time = frame / sampleRateHz;
    return 30_000 * Math.exp(-9 * (time % 0.5)) * sine(220, time);
  });
  return waveBytes(samples, { sampleRateHz, channelCount: 1 });
}
