/*
 * Prepares an application with a live model and hands an instrument's page to a measurement, along
 * with a function that reports the page's activity. The application is disposed of even if the
 * work throws. Work that needs sound calls the second helper itself, as the session is handed over
 * paused.
 */
import type { Page } from "playwright-core";
import type { InstrumentId } from "../../../shared/instruments";
import { Application } from "../../../tests/rig/application";
import { setUpHome } from "../../../tests/rig/homes";
import { installLiveModel, openInstrument } from "../../../tests/rig/live";
import { buildApplication } from "../../build/steps.mjs";
import { countActivity } from "./page-activity";

/** Runs the work on an instrument's window whose session has started, paused. */
export async function withInstrument(
  id: InstrumentId,
  work: (window: {
    app: Application;
    page: Page;
    takeActivity: Awaited<ReturnType<typeof countActivity>>;
  }) => Promise<void>,
) {
  await buildApplication();
  const app = await new Application(await setUpHome()).start();
  try {
    await installLiveModel(app);
    const page = await openInstrument(app, id);
    const ready = page.locator("button[aria-label^=Play]:not([aria-disabled])");
    await ready.waitFor();
    const takeActivity = await countActivity(page);
    // Loads the page again with counting set up, so that a full load has passed through the
    // counter.
    await page.reload();
    await ready.waitFor();
    // A load without renders means the counter is broken, and later counts of zero would pass for
    // good results.
    if ((await takeActivity()).renders === 0) throw new Error("Renders are not being counted.");
    await work({ app, page, takeActivity });
  } finally {
    await app.dispose();
  }
}

/** Presses Play and takes the pointer away, whose tooltip would render. */
export async function play(page: Page) {
  await page.getByRole("button", { name: /^Play/ }).click();
  await page.mouse.move(300, 20);
  await page.getByRole("banner").getByText("Playing").waitFor();
}
