import type { Page, Route } from "playwright-core";
import { expect, it } from "vitest";
import type { GeneratedAudioProjectView } from "../../shared/kinds/generated-audio-views";
import type { Application } from "../rig/application";
import { install, launch } from "../rig/launch";
import { seedLibrary, sine, waveOf } from "../rig/library-seeder";
import { listenTo } from "../rig/listener";
import { hasFocus, visit } from "../rig/pages";
import { clock, drag, nudge, openSample } from "./editor-page";

const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();

async function storedTrim({ api }: Application, projectPath: string) {
  const { project } = await api.get<{ project: GeneratedAudioProjectView }>(projectPath);
  return project.variations[0]?.trim;
}

it("plays the part that was kept, and stores it though the user quits in mid-save", async () => {
  const app = await install();
  // Four seconds, with 2000 Hz in the middle two.
  const audio = waveOf(4, (time) => sine(time >= 1 && time < 3 ? 2000 : 3000, time));
  await seedLibrary(app, [{ title: "Stab", audio, request: { tempoBpm: 120 } }]);
  const page = (await app.start()).mainWindow;
  const ear = await listenTo(page);
  const projectPath = await openSample(app, "Stab");

  await drag(page, "left", 0.23);
  await drag(page, "right", -0.27);
  await expect.poll(() => clock(page).innerText()).toBe("0:01:00 / 0:03:00");
  await press(page, "Loop playback");
  await page.keyboard.press("Space");
  await expect.poll(ear.pitch).toBe(2000);
  await ear.pressMediaKey("seekto", { seekTime: 1.5 });
  await clock(page)
    .getByText(/^0:01:/)
    .waitFor();
  await expect.poll(ear.longestGap).toBeLessThan(10);
  expect(await ear.takePitches()).not.toContain(3000);
  await ear.pressMediaKey("pause");
  await expect.poll(ear.pitch).toBeNull();
  await page.getByText("Trim saved").waitFor();

  // An edit that can't be saved is on screen again after leaving.
  await page.route("**/trim", (route) => route.fulfill({ status: 500, json: {} }));
  await nudge(page, "left", "Shift+ArrowRight");
  await page.getByText("Trim save failed").waitFor();
  await page.getByRole("link", { name: "Home" }).click();
  await page.getByRole("link", { name: "Open sample" }).click();
  await clock(page).getByText("0:01:05 / 0:03:00").waitFor();
  await page.unrouteAll();

  // The first save is held until the quit asks about it, so the second edit is still unsent.
  const held: Route[] = [];
  await page.route("**/trim", (route) => (held.push(route) > 1 ? route.continue() : undefined));
  await press(page, "Retry trim save");
  await nudge(page, "right", "ArrowLeft");
  const exited = app.quit();
  await page.getByRole("alertdialog", { name: "Trim save failed" }).waitFor();
  await held[0]?.continue();
  expect(await exited).toBe(0);
  await app.start();
  expect(await storedTrim(app, projectPath)).toEqual({ startFrame: 46_305, endFrame: 131_859 });
});

it("plays a finished take by itself, makes it official, and deletes all takes in turn", async () => {
  const app = await launch();
  await app.api.patch("/api/settings", { autoplayCompletedGenerations: true });
  const ear = await listenTo(app.mainWindow);
  const page = await visit(app, "/sound-fx/create");
  await page.getByRole("textbox", { name: "Prompt" }).fill("steady rain");
  await page.getByRole("button", { name: /^Generate / }).click();
  await expect.poll(ear.highestLevel, { timeout: 90_000 }).toBeGreaterThan(0.01);
  await press(page, "Generate variation");
  await page.getByLabel("Trim start for Variation 2").waitFor();

  async function choose(ordinal: number, item: string) {
    await press(page, `Open options for Variation ${ordinal}`);
    await page.getByRole("menuitem", { name: item }).click();
  }
  await choose(2, "Make official");
  await page
    .getByRole("article", { name: "Variation 2" })
    .getByText("Official", { exact: true })
    .waitFor();
  await page.getByRole("img", { name: "Variation 1" }).click();
  await choose(1, "Delete variation");
  await press(page, "Delete variation");
  await page.getByText("1 take", { exact: true }).waitFor();
  await page.getByLabel("Trim start for Variation 2").waitFor();
  await expect.poll(() => hasFocus(page.locator("body"))).toBe(false);

  // A trim that is still being saved learns before the page that its item is gone.
  const trims: Route[] = [];
  await page.route("**/trim", (route) => void trims.push(route));
  await nudge(page, "left", "ArrowRight");
  await page.route("**/api/sound-fx/*", async (route) => {
    if (route.request().method() !== "DELETE") return route.continue();
    const response = await route.fetch();
    await trims[0]?.continue();
    await page.getByText("Sound FX not found").waitFor();
    await route.fulfill({ response });
  });
  await choose(2, "Delete variation");
  await press(page, "Delete sound effect");
  await page.getByText(/^No generated .* yet$/).waitFor();
  await page.goBack();
  await page.waitForURL(/\/sound-fx$/);
  expect(app.log()).not.toMatch(/ ERROR /);
});
