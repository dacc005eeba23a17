// From a chosen file of the greatest length to an input that is ready, and what that asks of the page.
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { Application } from "../../tests/rig/application";
import { setUpHome } from "../../tests/rig/homes";
import { sine, waveOf } from "../../tests/rig/library-seeder";
import { visit } from "../../tests/rig/pages";
import { buildApplication } from "../build/steps.mjs";
import { median, printRatio } from "./support/measure";

const ROUNDS = 3;

await buildApplication();
const app = await new Application(await setUpHome()).start();
try {
  const path = join(app.home, "long.wav");
  writeFileSync(
    path,
    waveOf(380, (time) => sine(220, time)),
  );
  const page = await visit(app, "/songs/create");
  // Installed once, since the rounds never reload the page. The observer keeps the longest task
  // since the last reset, and the wrapped fetch notes the latest request to "/source" with its
  // start time.
  await page.evaluate(`(() => {
    window.longestTaskMs = 0;
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) longestTaskMs = Math.max(longestTaskMs, duration);
    }).observe({ type: "longtask" });
    // The import's own first request is timed, and lends the bare run its address and its token.
    const plainFetch = window.fetch;
    window.fetch = (target, init) => {
      if (String(target).endsWith("/source")) window.source = { target, init, at: performance.now() };
      return plainFetch(target, init);
    };
  })()`);

  const times = { whole: [] as number[], bare: [] as number[] };
  let longestTaskMs = 0;
  for (let round = 0; round < ROUNDS; round++) {
    // This resets the page's variable, not the one above, so that the previous round's bare decode
    // isn't counted.
    await page.evaluate("longestTaskMs = 0");
    await page.getByRole("button", { name: "Choose an audio file" }).click();
    // Not awaited yet: the watcher has to be there before the file is picked. It looks again
    // whenever an aria-label changes and answers the time since the request began, which leaves
    // out the file dialog.
    const whole = page.evaluate<number>(`new Promise((resolve) => {
      const watcher = new MutationObserver(() => {
        if (!document.querySelector("[aria-label='Replace audio input']")) return;
        watcher.disconnect();
        resolve(performance.now() - source.at);
      });
      watcher.observe(document.body, { subtree: true, attributeFilter: ["aria-label"] });
    })`);
    await app.pickPath(path);
    times.whole.push(await whole);
    // Read before the bare run, whose tasks in the same page would otherwise count as the
    // import's.
    longestTaskMs = Math.max(longestTaskMs, await page.evaluate<number>("longestTaskMs"));
    await page.getByRole("button", { name: "Clear audio input" }).click();

    // Needs the request noted during the import just before. Its own fetch passes through the same
    // wrapper and sets source.at anew, so this time starts at the request too. A fresh selection
    // token replaces the import's, and the null signal keeps an abort of the import from reaching
    // this fetch.
    const bare = page.evaluate<number>(`(async () => {
      const { selectionToken } = await electronAPI.selectSongAudioInput();
      const init = { ...source.init, signal: null, body: JSON.stringify({ selectionToken }) };
      const bytes = await (await fetch(source.target, init)).arrayBuffer();
      await new OfflineAudioContext(1, 1, 44100).decodeAudioData(bytes);
      return performance.now() - source.at;
    })()`);
    await app.pickPath(path);
    times.bare.push(await bare);
  }
  printRatio(
    "An import against a bare fetch and decode",
    median(times.whole),
    median(times.bare),
    3,
  );
  printRatio("The longest task of the page, if over 50 ms", longestTaskMs, 100, 1);
} finally {
  await app.dispose();
}
