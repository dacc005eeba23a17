// From the request that changes the theme until the last of four windows has taken it on.
import type { Page } from "playwright-core";
import { Application } from "../../tests/rig/application";
import { setUpHome } from "../../tests/rig/homes";
import { buildApplication } from "../build/steps.mjs";
import { median, printCount, printRatio } from "./support/measure";

const THEMES = ["candy", "stability", "tolmira"];
const TENTH_OF_A_SECOND_MS = 100;

await buildApplication();
const app = await new Application(await setUpHome()).start();
try {
  await app.mainWindow.evaluate(
    "Promise.all([electronAPI.openDocumentationWindow(), electronAPI.openLicenseNotices()])",
  );
  await app.chooseMenuItem("File", "About Tolmira");
  await Promise.all(["/documentation", "/licenses", "/about"].map((path) => app.window(path)));
  const windows = app.windows();
  await Promise.all(windows.map(watch));

  const times: number[] = [];
  for (const theme of Array(5).fill(THEMES).flat()) {
    const startedAt = Date.now();
    await app.api.patch("/api/settings", { theme });
    const shownAt = await Promise.all(windows.map((page) => whenShown(page, theme)));
    times.push(Math.max(...shownAt) - startedAt);
  }
  printRatio(`A theme in ${windows.length} windows`, median(times), TENTH_OF_A_SECOND_MS, 1);

  const rewrites = await Promise.all(windows.map((page) => page.evaluate<number>("styleRewrites")));
  printCount(
    `Style rewrites in a window, in ${times.length} changes`,
    Math.max(...rewrites),
    times.length,
  );
} finally {
  await app.dispose();
}

async function watch(page: Page) {
  await page.locator("html[data-app-theme] h1").waitFor();
  await page.evaluate(`
    window.styleRewrites = 0;
    new MutationObserver((changes) => {
      const root = document.documentElement;
      const nodes = changes.flatMap((it) => [it.target, it.target.parentNode, ...it.addedNodes]);
      styleRewrites += nodes.filter((node) => node?.nodeName === "STYLE").length;
      if (!changes.some((change) => change.attributeName === "data-app-theme")) return;
      // Reading a size makes the browser apply the new styles now, so they count too.
      root.offsetHeight;
      window.shown = { theme: root.dataset.appTheme, at: Date.now() };
    }).observe(document, { subtree: true, childList: true, characterData: true, attributes: true });
  `);
}

function whenShown(page: Page, theme: string) {
  const look = () =>
    page.evaluate<number | false>(`window.shown?.theme === "${theme}" && shown.at`);
  return app.process.until(`the theme ${theme}`, look);
}
