// The Playlists page with 500 tracks: which rows are drawn anew, and how long a drag blocks it.
import { setTimeout as delay } from "node:timers/promises";
import { MAX_PLAYLIST_TRACKS, type Playlist, type PlaylistAudio } from "../../shared/playlists";
import { Application } from "../../tests/rig/application";
import { setUpHome } from "../../tests/rig/homes";
import { seedLibrary, sine, waveOf } from "../../tests/rig/library-seeder";
import { visit } from "../../tests/rig/pages";
import { buildApplication } from "../build/steps.mjs";
import { printCount, printRatio } from "./support/measure";
import { longestTaskMs } from "./support/page-activity";

const LONG_TASK_MS = 50;

await buildApplication();
const app = new Application(await setUpHome());
try {
  const [long, short] = [60, 0.05].map((seconds) => waveOf(seconds, (time) => sine(400, time)));
  // The first two tracks last 60 s, so that neither ends by itself during the playing and Next
  // counts below. The rest are short to keep the library small.
  const seeds = Array.from({ length: MAX_PLAYLIST_TRACKS }, (_, index) => ({
    title: `Take ${String(index).padStart(3, "0")}`,
    audio: index < 2 ? long : short,
  }));
  await seedLibrary(app, seeds);
  const { api } = await app.start();
  const trackIds: string[] = [];
  // The padded titles split into hundreds: "Take 1" finds 100 to 199, where without padding it
  // would find 1 and 10 to 19 too.
  for (const hundred of "01234") {
    const found = await api.get<{ tracks: PlaylistAudio[] }>(
      `/api/playlists/audio?search=Take ${hundred}`,
    );
    trackIds.push(...found.tracks.map((track) => track.generationJobId));
  }
  const { playlist } = await api.post<{ playlist: Playlist }>("/api/playlists", { name: "Long" });
  await api.put(`/api/playlists/${playlist.id}/tracks`, { revision: 0, trackIds });

  await app.mainWindow.setViewportSize({ width: 1440, height: 900 });
  const page = await visit(app, "/playlists");
  const labelled = (label: string) => page.locator(`[aria-label="${label}"]`).first();

  // Before anything plays, or a late decode would count as the drag's.
  const { x = 0, y = 0 } = (await labelled("Reorder Take 002").boundingBox()) ?? {};
  await page.mouse.move(x + 16, y + 16);
  // The phases share one pointer and must run in this order: press, move down by 204 px in 40
  // steps, release.
  for (const [phase, work] of Object.entries({
    lifting: () => page.mouse.down(),
    moving: () => page.mouse.move(x + 16, y + 220, { steps: 40 }),
    dropping: () => page.mouse.up(),
  })) {
    // The wait keeps the watch open for work that starts after the pointer action has returned.
    const longest = await longestTaskMs(page, () => work().then(() => delay(1500)));
    printRatio(`The longest task of ${phase} a row`, longest, LONG_TASK_MS, 1);
  }

  // React leaves a row's props on its element, and makes new ones whenever it draws the row.
  const propsOfRows = `[...document.querySelectorAll("[data-playlist-track-id]")].map((row) =>
    row[Object.keys(row).find((key) => key.startsWith("__reactProps"))])`;
  // Compares props objects by identity. A row counts once however often it was drawn in between,
  // and a row that is new to the page counts as well.
  async function rowsDrawnBy(work: () => Promise<unknown>) {
    // Without void, the evaluation would send the whole set back from the page.
    await page.evaluate(`void (window.before = new Set(${propsOfRows}))`);
    await work();
    await delay(1000);
    return page.evaluate<number>(`${propsOfRows}.filter((props) => !before.has(props)).length`);
  }

  await labelled("Play Take 000").click();
  await labelled("Next track").waitFor();
  printCount("Rows drawn while playing", await rowsDrawnBy(() => delay(1000)), 0);
  // Next moves playback from one track to another, so two rows are expected to change.
  printCount("Rows drawn by Next", await rowsDrawnBy(() => labelled("Next track").click()), 2);
  // Keys are pressed one by one, so each letter gets its chance to draw rows.
  const typing = () => labelled("Search playlists").pressSequentially("long");
  printCount("Rows drawn by typing", await rowsDrawnBy(typing), 0);
} finally {
  await app.dispose();
}
