// From process start to the painted first page, on existing data, against the bare browser.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { rmSync } from "node:fs";
import { createInterface } from "node:readline";
import { chromium, type Page } from "playwright-core";
import { BROWSER_FLAGS } from "../../platform/desktop/chromium/browser-process";
import { findBrowser } from "../../platform/desktop/chromium/find-browser.mjs";
import { Application } from "../../tests/rig/application";
import { freshHome, setUpHome } from "../../tests/rig/homes";
import { until } from "../../tests/rig/until";
import { buildApplication } from "../build/steps.mjs";
import { median, printRatio } from "./support/measure";

const ROUNDS = 3;

await buildApplication();
const application = new Application(await setUpHome());
/**
 * One profile serves every bare start, so that from the second on the browser finds existing data,
 * as the application does in its home.
 */
const profile = freshHome();
const [bare, tolmira]: [number[], number[]] = [[], []];
// Runs four rounds, 0 to 3. The first one meets new data and is cut off by slice(1) below, which
// leaves three for the median.
for (let round = 0; round <= ROUNDS; round++) {
  bare.push(await startBareBrowser());
  tolmira.push(await startTolmira());
}
await application.dispose();
rmSync(profile, { recursive: true, force: true, maxRetries: 10 });
printRatio("Start to first paint", median(tolmira.slice(1)), median(bare.slice(1)), 2.4);

/**
 * Date.now() and the painted time both count from the epoch, so they can be subtracted although
 * they come from different processes.
 */
async function startTolmira() {
  const startedAt = Date.now();
  await application.start();
  const tookMs = (await paintedAt(application.mainWindow)) - startedAt;
  await application.quit();
  return tookMs;
}

async function startBareBrowser() {
  const flags = [
    "--headless",
    "--disable-gpu",
    "--remote-debugging-port=0",
    `--user-data-dir=${profile}`,
  ];
  const startedAt = Date.now();
  const child = spawn(findBrowser() ?? "", [
    ...BROWSER_FLAGS,
    ...flags,
    "--app=data:text/html,<h1>Hello</h1>",
  ]);
  // Port 0 lets the browser choose a free port, so its address is known only once it prints it to
  // stderr. The first match is kept.
  let address: string | undefined;
  createInterface({ input: child.stderr }).on("line", (line) => {
    address ??= /DevTools listening on (\S+)/.exec(line)?.[1];
  });
  const browser = await chromium.connectOverCDP(await until("the browser", () => address));
  const page = await until("its page", () =>
    browser
      .contexts()[0]
      ?.pages()
      .find((page) => page.url().startsWith("data:")),
  );
  const tookMs = (await paintedAt(page)) - startedAt;
  child.kill();
  // The next round uses the same profile, so this process must be gone before it starts.
  await once(child, "exit");
  return tookMs;
}

/** By the page's own clock, so that the time it takes to ask doesn't count. */
function paintedAt(page: Page) {
  // The page answers undefined while no paint is recorded, so the question is repeated. An origin
  // of 5,000 and a paint at 200 give 5,200.
  return until("the first paint", () =>
    page.evaluate(() => {
      const [paint] = performance.getEntriesByName("first-contentful-paint");
      return paint && performance.timeOrigin + paint.startTime;
    }),
  );
}
