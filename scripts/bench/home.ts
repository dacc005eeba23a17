// How long Home takes to stand with a long history, and what it does afterwards.
import { API_AUTH_HEADER } from "../../shared/api";
import { Application } from "../../tests/rig/application";
import { setUpHome } from "../../tests/rig/homes";
import { withStoresOf } from "../../tests/rig/library-seeder";
import { visit } from "../../tests/rig/pages";
import { buildApplication } from "../build/steps.mjs";
import { median, printCount, printRatio } from "./support/measure";
import { countActivity } from "./support/page-activity";
import { PAGE_TIMING } from "./support/page-timing";
import { fillSoundFxLibrary } from "./support/sound-fx-library";

await buildApplication();
const app = new Application(await setUpHome());
try {
  await withStoresOf(app, () => fillSoundFxLibrary(500));
  const { mainWindow: page, api } = await app.start();
  const takeActivity = await countActivity(page);
  await page.addInitScript(PAGE_TIMING);
  await visit(app, "/settings");
  const { soundFx } = await api.get<{ soundFx: { id: string }[] }>("/api/sound-fx");

  const headers = JSON.stringify({ [API_AUTH_HEADER]: api.session.authToken });
  // Built here and evaluated in the page, with the header, the instant and the first item's id
  // already filled in, so the rounds share the same requests. The two `Promise.all` calls form two
  // waves: five requests at once, and the last two only when those have been answered and parsed.
  const bare = `timeBare(async () => {
    const get = async (path) => (await fetch("/api/" + path, { headers: ${headers} })).json();
    await Promise.all(["inference?finishedSince=${new Date().toISOString()}", "samples", "sound-fx", "tones", "songs"].map(get));
    await Promise.all(["sound-fx/${soundFx[0]?.id}", "inference?limit=4"].map(get));
  })`;
  const home = `timeUntil(
    () => document.querySelector("nav a[href='/']").click(),
    "[aria-label='Continue creating'] h2",
  )`;
  const times = { home: [] as number[], bare: [] as number[] };
  for (let round = 0; round < 5; round++) {
    // Every round leaves Home first, so that the click in `home` has a page to bring up. The pause
    // keeps the work of Settings out of both times.
    await page.getByRole("link", { name: "Settings", exact: true }).click();
    await page.waitForTimeout(500);
    times.bare.push(await page.evaluate(bare));
    times.home.push(await page.evaluate(home));
  }
  printRatio(
    "Home with 5,000 jobs against its bare requests",
    median(times.home),
    median(times.bare),
    1.5,
  );

  // The frame of the window has polls of its own.
  let requests = 0;
  // The `$` belongs to `inference` alone: `/api/inference?finishedSince=…` isn't counted, whereas
  // `/api/samples` is, with or without a query.
  page.on("request", (request) => {
    if (/\/api\/(inference$|samples|sound-fx|tones|songs)/.test(request.url())) requests++;
  });
  await page.waitForTimeout(500);
  // Discards the renders up to here, so the next call covers the 4,000 ms that follow. `requests`
  // isn't reset and therefore covers 4,500 ms.
  await takeActivity();
  await page.waitForTimeout(4000);
  printCount("Renders afterwards", (await takeActivity()).renders, 0);
  printCount("Requests for items or jobs afterwards", requests, 0);
} finally {
  await app.dispose();
}
