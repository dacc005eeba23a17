// Fifteen seconds on Settings in which nothing happens: what does the page do meanwhile?
import { setTimeout as delay } from "node:timers/promises";
import { Application } from "../../tests/rig/application";
import { setUpHome } from "../../tests/rig/homes";
import { visit } from "../../tests/rig/pages";
import { buildApplication } from "../build/steps.mjs";
import { printCount } from "./support/measure";
import { countActivity } from "./support/page-activity";

const IDLE_MS = 15_000;
const SETTLING_MS = 2000;

/** The timers that may run on this page. */
const INTERVALS_MS: Record<string, number> = {
  "GET /api/updates": 5000,
  "GET /api/settings/mcp": 5000,
};

await buildApplication();
const app = await new Application(await setUpHome()).start();
try {
  const page = app.mainWindow;
  const takeActivity = await countActivity(page);
  await visit(app, "/settings");
  await delay(SETTLING_MS);
  if ((await takeActivity()).renders === 0) throw new Error("Renders are not being counted.");

  const requests = new Map<string, number>();
  page.on("request", (request) => {
    const route = `${request.method()} ${new URL(request.url()).pathname}`;
    requests.set(route, (requests.get(route) ?? 0) + 1);
  });
  await delay(IDLE_MS);

  const { mutations, renders } = await takeActivity();
  printCount("Changes to the document", mutations, 0);
  printCount("Renders", renders, 0);
  for (const [route, count] of requests) {
    printCount(route, count, IDLE_MS / (INTERVALS_MS[route] ?? Number.POSITIVE_INFINITY));
  }
} finally {
  await app.dispose();
}
