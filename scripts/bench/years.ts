// Every page in a library of 5,000 items: its longest task, and what it renders while left alone.
import { setTimeout as delay } from "node:timers/promises";
import type { Page } from "playwright-core";
import { audiogramPath } from "../../renderer/api/generated-audio-owner";
import type { SampleProjectSummary } from "../../shared/kinds/generated-audio-views";
import { Application } from "../../tests/rig/application";
import { setUpHome } from "../../tests/rig/homes";
import { visit } from "../../tests/rig/pages";
import { buildApplication } from "../build/steps.mjs";
import { fillLibraryOfYears } from "./support/library-of-years";
import { printCount, printRatio } from "./support/measure";
import { countActivity, longestTaskMs } from "./support/page-activity";

const LONG_TASK_MS = 100;
const IDLE_MS = 60_000;
/** A page's long timers run this much faster, so that its minute is soon over. */
const HASTE = 40;

const HURRIED_TIMERS = `for (const name of ["setTimeout", "setInterval"]) {
  const set = window[name];
  window[name] = (run, ms, ...rest) => set(run, ms >= 2000 ? ms / ${HASTE} : ms, ...rest);
}`;

/** Whatever scrolls goes down a few screens, then to its end. */
const SCROLL = `(async () => {
  const nextFrame = () => new Promise(requestAnimationFrame);
  const areas = [...document.querySelectorAll("*")].filter((area) =>
    area.scrollHeight > area.clientHeight + 100 &&
    (area === document.scrollingElement || /auto|scroll/.test(getComputedStyle(area).overflowY)));
  for (const area of areas) {
    for (const step of [...Array(8).fill(300), area.scrollHeight]) {
      area.scrollBy({ top: step, behavior: "instant" });
      await nextFrame();
    }
  }
})()`;

await buildApplication();
const app = new Application(await setUpHome());
try {
  const projectId = await fillLibraryOfYears(app);
  const { mainWindow: page, api } = await app.start();
  await page.setViewportSize({ width: 1440, height: 900 });
  const takeActivity = await countActivity(page);
  await page.addInitScript(HURRIED_TIMERS);
  const { samples } = await api.get<{ samples: SampleProjectSummary[] }>("/api/samples");
  const { id = "", officialVariationId } = samples[0] ?? {};

  const card = "article canvas";
  const pages: { name: string; path: string; shows: string; press?: string }[] = [
    { name: "Home", path: "/", shows: "[aria-label='Continue creating'] h2" },
    {
      name: "Recent generations",
      path: "/",
      press: "Recent generations",
      shows: "[role=dialog] li",
    },
    { name: "Songs", path: "/songs", shows: card },
    { name: "Samples", path: "/samples", shows: card },
    { name: "Sound FX", path: "/sound-fx", shows: card },
    { name: "Tones", path: "/tones", shows: card },
    { name: "A new song", path: "/songs/create", shows: "textarea" },
    { name: "The editor", path: `/samples/${id}/editor`, shows: "[data-slot=timeline] canvas" },
    {
      name: "An audiogram",
      path: audiogramPath("sample", id, `${officialVariationId}`),
      shows: "h1",
    },
    { name: "Projects", path: "/projects", shows: "text=Film 49" },
    { name: "A Project of 200", path: `/projects/${projectId}`, shows: card },
    { name: "A playlist of 500", path: "/playlists", shows: "[data-playlist-track-id]" },
    { name: "Models", path: "/models", shows: "h1" },
    { name: "Settings", path: "/settings", shows: "h1" },
  ];
  for (const { name, path, shows, press } of pages) {
    const longest = await longestTaskMs(page, async () => {
      await visit(app, path);
      if (press) await page.getByRole("button", { name: press }).first().click();
      await page.locator(shows).first().waitFor();
      await page.evaluate(SCROLL);
      await settle(page);
    });
    printRatio(`${name}: the longest task`, longest, LONG_TASK_MS, 1);
    if ((await takeActivity()).renders === 0) throw new Error("Renders are not being counted.");
    await delay(IDLE_MS / HASTE);
    printCount(`${name}: renders while idle`, (await takeActivity()).renders, 0);
  }
} finally {
  await app.dispose();
}

/** Until the page has stood still for a moment. One that never does is found out while it is idle. */
async function settle(page: Page) {
  const countRenders = () => page.evaluate<number>("activity.renders");
  for (let waits = 0; waits < 10; waits++) {
    const before = await countRenders();
    await delay(500);
    if ((await countRenders()) === before) return;
  }
}
