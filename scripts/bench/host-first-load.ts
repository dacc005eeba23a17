// What the host loads between a normal start and its quit.
import { join } from "node:path";
import { Application } from "../../tests/rig/application";
import { setUpHome } from "../../tests/rig/homes";
import { visit } from "../../tests/rig/pages";
import { buildApplication } from "../build/steps.mjs";
import { loadedModules } from "./support/loaded-modules";
import { printCount } from "./support/measure";

/** Of each area a start needs the door, and the banks' folders because it may have to move them. */
const LATER_CODE = [
  /^main\/inference\/(cloud|live)\//,
  /^main\/exports\/(?!exporters)/,
  /^main\/instruments\/(?!instrument-services|vorel-bank-folders|vorel-errors)/,
  /^main\/mcp\/(catalog|tool|protocol|connector)/,
  /^main\/services\/updates\/feed-driver/,
  /^main\/(self-tests|automated-run)/,
  /node_modules\/(@modelcontextprotocol|zod|undici|yaml|yazl|yauzl)\//,
];

await buildApplication();
const home = await setUpHome();
const traces = join(home, "traces");
const app = await new Application(home, { env: { NODE_V8_COVERAGE: traces } }).start();
try {
  await (await visit(app, "/")).waitForLoadState("networkidle");
  await app.quit();
  const early = loadedModules(traces).filter((name) =>
    LATER_CODE.some((later) => later.test(name)),
  );
  for (const name of early) console.info(name);
  printCount("Modules of the host's start that should come later", early.length, 0);
} finally {
  await app.dispose();
}
