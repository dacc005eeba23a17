// From the choice of the longest take to its waveform, and what ten changes of take leave behind.
import { REQUESTS } from "../../main/generated-audio/testing/requests";
import { API_AUTH_HEADER } from "../../shared/api";
import type { GeneratedAudioProjectView } from "../../shared/kinds/generated-audio-views";
import { openSample } from "../../tests/editor/editor-page";
import { Application } from "../../tests/rig/application";
import { setUpHome } from "../../tests/rig/homes";
import { seedLibrary, sine, waveOf } from "../../tests/rig/library-seeder";
import { buildApplication } from "../build/steps.mjs";
import { countDecodedAudio } from "./support/decoded-audio";
import { median, printCount, printRatio } from "./support/measure";
import { PAGE_TIMING } from "./support/page-timing";

await buildApplication();
const app = new Application(await setUpHome());
try {
  await seedLibrary(app, [{ title: "Long", audio: waveOf(380, (time) => sine(440, time)) }]);
  const { mainWindow: page, api } = await app.start();
  const countHeld = await countDecodedAudio(page);
  // The script takes effect in documents loaded after this call. The reload below makes sure that
  // `timeUntil` and `timeBare` are there when they are used.
  await page.addInitScript(PAGE_TIMING);
  const projectPath = await openSample(app, "Long");
  // A second take gives the editor something to change to. It is made through the API and not in
  // the page, which is then reloaded to show it.
  const { project } = await api.post<{ project: GeneratedAudioProjectView }>(
    `${projectPath}/variations`,
    REQUESTS.sample,
  );
  await page.reload();
  await page.getByLabel("Open options for Variation 2").waitFor({ timeout: 120_000 });

  // Clicks a take and ends when its trim handle is there, which stands for the editor being ready.
  const choose = (ordinal: number) =>
    page.evaluate<number>(`timeUntil(
      () => document.querySelector("[role=img][aria-label='Variation ${ordinal}']").click(),
      "[aria-label='Trim end for Variation ${ordinal}']",
    )`);
  const headers = JSON.stringify({ [API_AUTH_HEADER]: api.session.authToken });
  // The least that the same result needs: fetch the file with the auth header and decode it. The
  // audio context is kept on `window`, so the first round alone pays for making it.
  const bare = `timeBare(async () => {
    const answer = await fetch("${projectPath}/variations/${project.variations[0]?.id}/audio", { headers: ${headers} });
    await (window.bare ??= new AudioContext({ sampleRate: 48000 })).decodeAudioData(await answer.arrayBuffer());
  })`;
  const times = { editor: [] as number[], bare: [] as number[] };
  for (let round = 0; round < 5; round++) {
    // Not timed. It moves away from the first take, so that choosing that one again is a real
    // change. Two changes in each of five rounds make the ten.
    await choose(2);
    times.bare.push(await page.evaluate(bare));
    times.editor.push(await choose(1));
  }
  printRatio(
    "A take of 380 s against a bare fetch and decode",
    median(times.editor),
    median(times.bare),
    1.3,
  );
  printCount("Decoded files held after ten changes of take", await countHeld(), 1);

  // Left through a link within the application, since loading a new document would drop the
  // decoded audio in any case and prove nothing.
  await page.getByRole("link", { name: "Settings", exact: true }).click();
  await page.getByRole("heading", { name: "Settings", level: 1 }).waitFor();
  printCount("Decoded files held after leaving", await countHeld(), 0);
} finally {
  await app.dispose();
}
