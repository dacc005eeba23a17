/*
 * Scenes of the export menu and of the audiogram dialog. They build on one another: showCard seeds
 * a single sample and restarts the app, showAudiogram opens the dialog from its card, and
 * showProgress starts an export and halts it. Each helper returns the page, so a scene can go on
 * from there.
 */
import type { Page } from "playwright-core";
import type { Application } from "../../rig/application";
import { freezeAudiogramHelper } from "../../rig/audiogram-helper";
import { seedLibrary, sine, waveOf } from "../../rig/library-seeder";
import { visit } from "../../rig/pages";
import type { Scene } from "../scene";

const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();

export const EXPORT_SCENES: Scene[] = [
  {
    name: "export-menu",
    show: showCard,
    async arrange(page) {
      // Closes the menus of the previous picture. The submenus are then opened by arrow key, which
      // does not depend on where the pointer rests.
      await page.keyboard.press("Escape");
      await press(page, "Open options for Felt Piano at Midnight");
      await page.getByRole("menuitem", { name: "Export options" }).press("ArrowRight");
      await page.getByRole("menuitem", { name: "FLAC" }).press("ArrowRight");
    },
  },
  ...Object.entries({
    square: ["1:1", "Blue"],
    vertical: ["9:16", "Pink to orange"],
    landscape: ["16:9", "Indigo to purple"],
    colors: ["Custom gradient"],
  }).map(([name, buttons]) => ({
    name: `audiogram-${name}`,
    async show(app: Application) {
      const page = await showAudiogram(app);
      await page.locator("audio").evaluate((audio: HTMLAudioElement) => {
        // A fixed place in the 12-second sound gives the preview the same moment in each of these
        // scenes.
        audio.currentTime = 5;
      });
      for (const button of buttons) await press(page, button);
    },
  })),
  { name: "audiogram-progress", show: showProgress },
  { name: "audiogram-leaving", show: async (app) => press(await showProgress(app), "Back") },
];

async function showCard(app: Application) {
  await app.quit();
  const audio = waveOf(
    12,
    (time) => sine(220, time) * Math.exp(-3 * ((time * 0.75) % 1)) * (0.8 + 0.3 * sine(0.2, time)),
  );
  await seedLibrary(app, [{ title: "Felt Piano at Midnight", audio }]);
  return visit(await app.start(), "/samples");
}

async function showAudiogram(app: Application) {
  const page = await showCard(app);
  await press(page, "Open options for Felt Piano at Midnight");
  await page.getByRole("menuitem", { name: "Share" }).click();
  await page.getByRole("menuitem", { name: "Audiogram…" }).click();
  // The button is there before it can be used; its being enabled tells that the preview is ready.
  await page.getByRole("button", { name: "Play preview", disabled: false }).waitFor();
  return page;
}

/** The helper is stopped in mid-work, so that the export stands still for its pictures. */
async function showProgress(app: Application) {
  const page = await showAudiogram(app);
  await press(page, "Export MP4…");
  await app.pickPath(`${app.home}/video.mp4`);
  // Waits for 10% to 99%; "7%" does not match. The helper is frozen right after, while there is
  // still work left.
  await page.getByText(/^[1-9]\d%$/).waitFor();
  freezeAudiogramHelper(app);
  return page;
}
