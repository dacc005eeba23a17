/*
 * Drives the prompt forms and the editor of the three sound libraries through the real window. The
 * first test runs the same path in each library, the second follows one draft through navigation,
 * stopping and retrying, and the third removes the audio models and installs one again. Controls
 * are often reached by keyboard, so where the focus lands is part of what is checked.
 */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import type { ModelCatalogResponse } from "../../shared/models";
import { clock } from "../editor/editor-page";
import type { Application } from "../rig/application";
import { launch } from "../rig/launch";
import { listenTo } from "../rig/listener";
import { hasFocus, tabTo, visit } from "../rig/pages";
import { scriptSidecar } from "../rig/sidecar-script";

/**
 * The exact name matters: "Generate" would otherwise also match "Generate variation".
 */
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const take = (page: Page, ordinal: number) =>
  page.getByRole("article", { name: `Variation ${ordinal}` });

/** Presses a control without the mouse. */
async function press(control: ReturnType<Page["locator"]>) {
  // A disabled button can't take the focus, so it must be enabled first. Links are let through
  // separately, since `:enabled` doesn't apply to them.
  await control.and(control.page().locator(":enabled:not([aria-disabled=true]), a")).waitFor();
  await tabTo(control);
  await control.page().keyboard.press("Enter");
}

/**
 * `path` is both the page and, after "/api", the address of the library, whose answer holds its
 * items under `list`. The value typed into `field` must produce `length`: a duration of 3 gives
 * 0:03:00, while a sample's length follows from its tempo.
 */
const KINDS = [
  { path: "/samples", list: "samples", field: "Tempo", value: "240", length: "0:04:00" },
  { path: "/sound-fx", list: "soundFx", field: "Duration", value: "3", length: "0:03:00" },
  { path: "/tones", list: "tones", field: "Duration", value: "5", length: "0:05:00" },
];

it("leads from a prompt to sound, and to a second take, in every library", async () => {
  const app = await launch();
  const ear = await listenTo(app.mainWindow);
  for (const row of KINDS) {
    // Each visit loads the page anew, so the ear has heard nothing yet.
    const page = await visit(app, row.path);
    await page.getByText("Ready").waitFor();
    await page.getByRole("textbox", { name: /^Describe/ }).fill("warm marimba in the rain");
    // The second click falls on a form that is already being sent. The count at the end of the
    // loop shows that it made no second item.
    await button(page, "Generate").dblclick({ delay: 40 });

    await page.waitForURL(new RegExp(`${row.path}/[^/]+/editor\\?variation=`));
    await button(page, "Play selection").click();
    // Polls for the loudest level so far, so a quiet beginning doesn't fail the test.
    await expect.poll(ear.highestLevel).toBeGreaterThan(0.02);
    // The address names the variation, so it later tells whether the first take is selected again.
    const firstAddress = page.url();

    const number = page.getByRole("spinbutton", { name: row.field });
    await tabTo(number);
    // Nothing clears the field, so the old number must be selected on arrival for the typing to
    // replace it.
    await page.keyboard.type(row.value);
    await press(button(page, "Generate variation"));
    await page.getByLabel("Trim end for Variation 2").waitFor();
    await expect.poll(() => clock(page).innerText()).toContain(`/ ${row.length}`);
    // The new take is selected without a click, and its label still comes from the prompt.
    expect(await take(page, 2).getByRole("button", { pressed: true }).innerText()).toContain(
      "rain",
    );
    expect(await hasFocus(button(page, "Generate variation"))).toBe(true);

    // Choosing a take brings its recipe back.
    await take(page, 1).locator("[aria-pressed]").click();
    await page.waitForURL(firstAddress);
    // The first take was made before the value was typed, so selecting it must bring another
    // number back.
    await expect.poll(() => number.inputValue()).not.toBe(row.value);

    const library = await app.api.get<Record<string, unknown[]>>(`/api${row.path}`);
    // One item with two variations: the second take joined the first instead of becoming an item
    // of its own.
    expect(library[row.list]).toMatchObject([{ variationCount: 2 }]);
  }
  expect(app.log()).not.toMatch(/ ERROR /);
});

it("carries the form to the full editor, where a take is stopped, retried and renamed", async () => {
  const app = await launch();
  // The job stalls, so the take keeps running until it is stopped.
  scriptSidecar(app, { jobs: [{ kind: "stable-audio", stall: true }] });
  const page = app.mainWindow;
  const tones = page.getByRole("link", { name: "Tones" }).first();
  const prompt = page.getByRole("textbox", { name: /^Describe/ });
  await tones.click();
  await prompt.fill("soft");
  await page.getByRole("link", { name: "Settings" }).click();
  await page.getByRole("heading", { name: "Settings", level: 1 }).waitFor();
  const asked: string[] = [];
  // Listening starts on the Settings page, so only the requests of the return to Tones are
  // counted.
  page.on("request", (request) => asked.push(new URL(request.url()).pathname));
  await tones.click();
  await button(page, "Alarm").click();
  await page.getByRole("spinbutton", { name: "Duration" }).fill("6");
  await prompt.press("End");
  // Typed at the end of "soft", which must have outlived the visit to Settings; the form later
  // holds "soft bells".
  await prompt.pressSequentially(" bells");
  const composerRequests = asked.filter((path) => /^\/api\/(models|tones\/presets)/.test(path));
  // One request each, although a preset was chosen and text typed. They are sorted because either
  // may go out first.
  expect(composerRequests.sort()).toEqual(["/api/models", "/api/tones/presets"]);

  const form = () =>
    Promise.all([
      page.getByRole("textbox", { name: "Prompt" }).inputValue(),
      page.getByRole("combobox", { name: "Type" }).innerText(),
      page.getByRole("spinbutton", { name: "Duration" }).inputValue(),
    ]);
  await press(page.getByRole("link", { name: "Open full editor" }));
  await page.getByRole("heading", { name: "Empty Tone editor" }).waitFor();
  expect(await form()).toEqual(["soft bells", "Alarm", "6"]);
  await page.getByRole("textbox", { name: "Prompt" }).fill("softer bells");
  await page.getByRole("link", { name: "Models" }).click();
  await page.getByRole("heading", { name: "Models", level: 1 }).waitFor();
  await page.goBack();
  // The text edited in the full editor survives leaving and coming back, not just what was carried
  // into it.
  await expect.poll(form).toEqual(["softer bells", "Alarm", "6"]);
  await press(button(page, "Generate tone"));

  await take(page, 1)
    .getByText(/Running · [1-9]/)
    .waitFor();
  await press(button(page, "Stop"));
  await take(page, 1).getByText("Cancelled", { exact: true }).first().waitFor();
  // Lifts the stall before the retry, which would otherwise hang like the first attempt.
  scriptSidecar(app, {});
  await press(button(page, "Retry"));
  // Six seconds, as the form asked: the retry kept the settings of the stopped take.
  await clock(page).getByText("/ 0:06:00").waitFor();

  await press(button(page, "Rename tone"));
  // The name field must already have the focus; the line break presses Enter and confirms the
  // name.
  await page.keyboard.type("Morning\n");
  await page.getByRole("heading", { name: "Morning" }).waitFor();

  await page.goBack();
  await page.getByRole("heading", { name: "Empty Tone editor" }).waitFor();
  expect(await form()).toEqual(["softer bells", "Alarm", "6"]);

  await tones.click();
  // The short form starts empty once its draft has been generated, so the text that appears next
  // can come only from "Reuse prompt".
  expect(await prompt.inputValue()).toBe("");
  await page
    .getByRole("article", { name: "Morning" })
    .getByRole("button", { name: "Open options" })
    .click();
  await page.getByRole("menuitem", { name: "Reuse prompt" }).click();
  await expect.poll(() => prompt.inputValue()).toBe("softer bells");
  await expect.poll(() => hasFocus(prompt)).toBe(true);
});

it("says what to install, and finds a model that was installed meanwhile", async () => {
  const app = await launch();
  // One at a time, so each removal is finished before the next begins.
  for (const id of await installedAudioModels(app)) await app.api.delete(`/api/models/${id}`);

  for (const { path } of KINDS) {
    const page = await visit(app, path);
    await page.getByRole("textbox", { name: /^Describe/ }).fill("rain");
    await page.getByText(/^Install .* in Models to generate/).waitFor();
    // With a prompt filled in, only the lack of a model can keep the button disabled.
    expect(await button(page, "Generate").isDisabled()).toBe(true);
  }

  await app.api.post("/api/models/stable-audio-3-small-music/download");
  // Polls until the model is listed as installed, which may be some time after the request is
  // answered.
  await expect.poll(() => installedAudioModels(app)).toHaveLength(1);
  const page = app.mainWindow;
  await page.getByRole("link", { name: "Samples" }).click();
  // The button right after "Try" has to fill in a prompt, since nothing is typed before Generate
  // is clicked.
  await page.locator("span:text-is('Try') + button").click();
  await button(page, "Generate").click();
  await clock(page).waitFor();
  expect(await page.getByRole("combobox", { name: "Model" }).innerText()).toContain("(S)");

  await page.getByRole("link", { name: "Samples" }).click();
  expect(await page.getByRole("textbox", { name: /^Describe/ }).inputValue()).toBe("");
});

/**
 * Filters and maps in one pass: an installed model whose id starts with "stable" yields its id,
 * any other yields nothing. Other kinds of model are thus neither deleted nor counted.
 */
async function installedAudioModels({ api }: Application) {
  const { models } = await api.get<ModelCatalogResponse>("/api/models");
  return models.flatMap(({ id, installed }) => (installed && id.startsWith("stable") ? [id] : []));
}
