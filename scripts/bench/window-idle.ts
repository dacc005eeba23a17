// One minute on Settings in which nothing happens: what does the page do meanwhile?
import { setTimeout as delay } from "node:timers/promises";
import { Application } from "../../tests/rig/application";
import { setUpHome } from "../../tests/rig/homes";
import { visit } from "../../tests/rig/pages";
import { buildApplication } from "../build/steps.mjs";

const IDLE_MS = 60_000;
const SETTLING_MS = 2000;

/** The timers that may run on this page. */
const INTERVALS_MS: Record<string, number> = { "GET /api/updates": 5000 };

await buildApplication();
const app = await new Application(await setUpHome()).start();
try {
  const page = app.mainWindow;
  // React tells its developer tools of every render that it commits, also in a production build.
  await page.addInitScript(`
    window.commits = 0;
    window.__REACT_DEVTOOLS_GLOBAL_HOOK__ = {
      supportsFiber: true,
      inject: () => 1,
      onCommitFiberRoot: () => commits++,
    };`);
  await visit(app, "/settings");
  await delay(SETTLING_MS);
  if (!(await page.evaluate("commits"))) throw new Error("Renders are not being counted.");

  await page.evaluate(`
    window.commits = window.mutations = 0;
    new MutationObserver((changes) => { mutations += changes.length; })
      .observe(document, { subtree: true, childList: true, characterData: true, attributes: true });`);
  const requests = new Map<string, number>();
  page.on("request", (request) => {
    const route = `${request.method()} ${new URL(request.url()).pathname}`;
    requests.set(route, (requests.get(route) ?? 0) + 1);
  });
  await delay(IDLE_MS);

  report("Changes to the document", await page.evaluate<number>("mutations"), 0);
  report("Renders", await page.evaluate<number>("commits"), 0);
  for (const [route, count] of requests) {
    report(route, count, IDLE_MS / (INTERVALS_MS[route] ?? Number.POSITIVE_INFINITY));
  }
} finally {
  await app.dispose();
}

function report(what: string, count: number, atMost: number) {
  console.info(`${what}: ${count}, ${count <= atMost ? "within" : "OVER"} the limit of ${atMost}`);
}
