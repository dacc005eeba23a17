import { expect, it } from "vitest";
import type {
  GeneratedAudioPreset,
  SamplePresetDraft,
} from "../../shared/kinds/generated-audio-presets";
import type { Application } from "../rig/application";
import { launch } from "../rig/launch";
import { hasFocus, visit } from "../rig/pages";

const PRESETS = "/api/samples/presets";

/** The Sample composer of the application's current launch. */
function composerOf({ mainWindow: page, api }: Application) {
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const picker = page.getByRole("combobox", { name: "Saved preset" });
  const question = page.getByRole("alertdialog");
  const list = async () =>
    (await api.get<{ presets: GeneratedAudioPreset<SamplePresetDraft>[] }>(PRESETS)).presets;
  return {
    page,
    button,
    picker,
    question,
    prompt: page.getByRole("textbox", { name: "Prompt" }),
    unsavedMark: page.getByLabel("Unsaved changes"),
    stored: async () => (await list()).map(({ name, draft }) => `${name}: ${draft.prompt}`),
    path: () => new URL(page.url()).pathname,
    async saveAs(name: string) {
      await button("More preset save options").click();
      await page.getByRole("menuitem", { name: "Save As…" }).click();
      await expect.poll(() => hasFocus(page.getByLabel("Preset name"))).toBe(true);
      await page.keyboard.type(`${name}\n`);
      await page.getByRole("dialog").waitFor({ state: "detached" });
    },
    async choose(name: string) {
      await page.getByRole("listbox").waitFor({ state: "detached" });
      await picker.click();
      await page.getByRole("searchbox").fill(name);
      await page.keyboard.press("Enter");
    },
    async answer(choice: "Save" | "Discard" | "Cancel") {
      await question.getByRole("button", { name: choice }).click();
      await question.waitFor({ state: "detached" });
    },
  };
}

it("keeps a preset through changes, takes and a kill, until it is deleted", async () => {
  const app = await launch();
  await visit(app, "/samples/create");
  let form = composerOf(app);
  await form.prompt.fill("dusty drums ");
  await form.saveAs("Drums");
  await expect.poll(() => hasFocus(form.picker)).toBe(true);
  await form.prompt.fill("wet drums ");
  await form.unsavedMark.waitFor();
  await form.button("Save preset").click();
  await form.unsavedMark.waitFor({ state: "detached" });
  await expect.poll(() => hasFocus(form.picker)).toBe(true);
  await form.prompt.fill("bass");
  await form.saveAs("Bass");

  await app.kill();
  await visit(await app.start(), "/samples/create");
  form = composerOf(app);
  expect(await form.stored()).toEqual(["Bass: bass", "Drums: wet drums "]);
  await form.choose("drums");
  await expect.poll(() => form.prompt.inputValue()).toBe("wet drums ");

  // The preset follows its takes, and what they fill in is no change.
  await form.button("Generate sample").click();
  await form.button("Generate variation").click();
  await form.page.getByLabel("Trim start for Variation 2").waitFor();
  expect(await form.unsavedMark.count()).toBe(0);
  await form.page.reload();
  await form.button("advanced").click();
  await form.page.getByLabel("Trim start for Variation 2").waitFor();
  await expect.poll(() => form.picker.innerText()).toBe("Drums");
  expect(await form.page.getByRole("spinbutton", { name: "Seed" }).inputValue()).toMatch(/^\d+$/);
  expect(await form.unsavedMark.count()).toBe(0);
  await form.button("Back to samples").click();
  await form.page.getByRole("link", { name: "Open full editor" }).click();

  await form.choose("bass");
  await form.page.getByRole("listbox").waitFor({ state: "detached" });
  await form.picker.click();
  await form.page.keyboard.press("Tab");
  await form.page.keyboard.press("Enter");
  await form.button("Delete preset").click();
  await form.question.waitFor({ state: "detached" });
  expect(await form.stored()).toEqual(["Drums: wet drums "]);
  expect([await form.picker.innerText(), await form.prompt.inputValue()]).toEqual([
    "Select preset",
    "bass",
  ]);
  expect(app.log()).not.toMatch(/ ERROR /);
});

it("asks once about a changed preset on every way out, and does what is answered", async () => {
  const app = await launch();
  await visit(app, "/samples");
  const form = composerOf(app);
  const { page } = form;
  // A browser without a graphics card takes a second for each of these many dialogs to fade.
  await page.emulateMedia({ reducedMotion: "reduce" });
  const openEditor = () => page.getByRole("link", { name: "Open full editor" }).click();
  await openEditor();
  await form.prompt.fill("other");
  await form.saveAs("Other");
  await form.prompt.fill("first");
  await form.saveAs("Keys");

  const ways = {
    link: () => page.getByRole("link", { name: "Samples" }).click(),
    back: () => page.evaluate("history.back()"),
    preset: () => form.choose("Other"),
  };
  for (const [way, leave] of Object.entries(ways)) {
    await form.prompt.fill("changed");
    await leave();
    await form.answer("Cancel");
    expect([form.path(), await form.prompt.inputValue()]).toEqual(["/samples/create", "changed"]);
    if (way === "preset") await expect.poll(() => hasFocus(form.picker)).toBe(true);

    for (const choice of ["Save", "Discard"] as const) {
      await form.prompt.fill(`${way} ${choice}`);
      await leave();
      await form.answer(choice);
      expect(await form.stored()).toEqual([`Keys: ${way} Save`, "Other: other"]);
      if (way === "preset") await expect.poll(() => form.prompt.inputValue()).toBe("other");
      else await openEditor();
      await form.choose("Keys");
      await expect.poll(() => form.picker.innerText()).toBe("Keys");
    }
  }

  await form.prompt.fill("last words");
  app.process.signal("SIGTERM");
  await form.answer("Cancel");

  await page.route(`**${PRESETS}/*`, (route) => route.abort(), { times: 1 });
  await app.requestClose();
  await form.question.getByRole("button", { name: "Save" }).click();
  await form.question.getByRole("alert").waitFor();
  expect(app.process.isRunning).toBe(true);
  await form.question.getByRole("button", { name: "Cancel" }).click();
  await form.question.waitFor({ state: "detached" });

  for (const choice of ["Save", "Discard"]) {
    const { question } = composerOf(app);
    app.process.signal("SIGTERM");
    await question.getByRole("button", { name: choice }).waitFor();
    // The window may be gone before the click has been acknowledged.
    void question
      .getByRole("button", { name: choice })
      .click()
      .catch(() => {});
    expect(await app.process.exited).toBe(0);

    await visit(await app.start(), "/samples/create");
    const again = composerOf(app);
    expect(await again.stored()).toContain("Keys: last words");
    if (choice === "Discard") break;
    await again.choose("Keys");
    await expect.poll(() => again.prompt.inputValue()).toBe("last words");
    await again.prompt.fill("never saved");
  }
});
