/*
 * Scenes of the forms in which a sound is described, both the short one above a library and the
 * full editor. Each show works the form as a user would, through labels and roles, and leaves it
 * in the state to be pictured. showIdea and choose are exported, so changes to them reach beyond
 * these scenes.
 */
import type { Page } from "playwright-core";
import type { Application } from "../../rig/application";
import { switchOnCloud } from "../../rig/cloud";
import { answerInstead, visit } from "../../rig/pages";
import type { Scene } from "../scene";

export const COMPOSER_SCENES: Scene[] = [
  { name: "composer-hero-samples", show: (app) => showIdea(app, "/samples") },
  { name: "composer-hero-sound-fx", show: (app) => visit(app, "/sound-fx") },
  { name: "composer-hero-tones", show: (app) => showIdea(app, "/tones") },
  {
    name: "composer-hero-without-model",
    async show(app) {
      // The empty list is set before the visit, so no installed model has to be removed.
      await answerInstead(app.mainWindow, "/api/models", { models: [] });
      await visit(app, "/sound-fx");
    },
  },
  { name: "composer-create", show: (app) => visit(app, "/tones/create") },
  {
    name: "composer-presets",
    async show(app) {
      const page = await showIdea(app, "/samples");
      await page.getByRole("link", { name: "Open full editor" }).click();
      await page.getByRole("button", { name: "advanced" }).click();
      await page.getByRole("textbox", { name: "Genre", exact: true }).fill("Funk");
      await page.getByRole("textbox", { name: "Instruments" }).fill("drums, electric bass, rhodes");
      for (const name of ["Night bus", "Cassette funk for the second verse", "Dusty keys"]) {
        await saveAs(page, name);
      }
      // Typed after the last save, so the form differs from the preset it was saved as.
      await page.getByRole("textbox", { name: "Mood" }).fill("warm");
      await page.getByRole("combobox", { name: "Saved preset" }).click();
    },
  },
  {
    name: "composer-cloud",
    async show(app) {
      await switchOnCloud(app);
      const page = await visit(app, "/samples/create");
      await choose(page, "Model", "Lyria 3.5 (Cloud)");
      await choose(page, "Vocals", "A cappella");
      await page.getByRole("textbox", { name: "Prompt" }).fill("A hushed choir");
      await choose(page, "Lyrics mode", "Custom lyrics");
    },
    // The icon moves with the window size, so the pointer is brought to it again for each picture.
    arrange: (page) => page.getByRole("img", { name: "Model" }).hover(),
  },
  {
    name: "composer-leave-question",
    async show(app) {
      const page = await visit(app, "/sound-fx/create");
      await saveAs(page, "Heavy doors");
      // A change after the save is what makes leaving raise the question.
      await page.getByRole("textbox", { name: "Prompt" }).fill("A vault door");
      await page.getByRole("button", { name: "Back to sound effects" }).click();
      await page.getByRole("alertdialog").waitFor();
    },
  },
];

/**
 * Opens a page and takes the idea it offers. The button is found by its place right after the word
 * "Try", so its own text may vary.
 */
export async function showIdea(app: Application, path: string) {
  const page = await visit(app, path);
  await page.getByText("Ready").waitFor();
  await page.locator("span:text-is('Try') + button").click();
  return page;
}

async function saveAs(page: Page, name: string) {
  await page.getByRole("button", { name: "More preset save options" }).click();
  await page.getByRole("menuitem", { name: "Save As…" }).click();
  await page.getByLabel("Preset name").fill(name);
  await page.keyboard.press("Enter");
  // A dialog that is still closing could get in the way of the next step, such as the second of
  // three saves in a row.
  await page.getByRole("dialog").waitFor({ state: "detached" });
}

export async function choose(page: Page, name: string, option: string) {
  // The field must match in full, so "Model" does not hit a longer label; the option may match in
  // part.
  await page.getByRole("combobox", { name, exact: true }).click();
  await page.getByRole("option", { name: option }).click();
}
