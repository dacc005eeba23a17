// The code that the main window loads for Home, against the least that any such page needs.
import { gzipSync } from "node:zlib";
import { build, type InlineConfig, type Rolldown } from "vite";
import { Application } from "../../tests/rig/application";
import { setUpHome } from "../../tests/rig/homes";
import { visit } from "../../tests/rig/pages";
import { fromRoot } from "../build/locations.mjs";
import { buildApplication } from "../build/steps.mjs";
import { printCount, printRatio } from "./support/measure";

/** The player's store belongs to the frame. What draws, decodes, composes or edits does not. */
const LATER_CODE =
  /renderer\/(collections|library|composers|editor|instruments)\/|renderer\/playback\/.*\/[^/]*(waveform|engine|peak|audio-preview-bar)|node_modules\/(@dnd-kit|motion|framer-motion|@waveform-playlist)\//;

/** The few lines by which the routes reach that code. */
const WAY_TO_IT = /-(loaders?|slot)\.ts$/;

const BARE_ENTRY = fromRoot("bare-page.js");
const BARE_PAGE = `
  import { createElement } from "react";
  import { createRoot } from "react-dom/client";
  import { createBrowserRouter } from "react-router";
  import { RouterProvider } from "react-router/dom";
  const router = createBrowserRouter([{ path: "/", element: "Home" }]);
  createRoot(document.body).render(createElement(RouterProvider, { router }));`;

await buildApplication();
const loadedPaths = await scriptsLoadedForHome();
process.env.NODE_ENV = "production";
const pages = await chunksOf({ configFile: fromRoot("vite.config.ts") });
const loaded = pages.filter(({ fileName }) => loadedPaths.has(`/${fileName}`));
if (loaded.length !== loadedPaths.size) throw new Error("The sources changed during the run.");

const bare = await chunksOf({
  configFile: false,
  build: { rolldownOptions: { input: BARE_ENTRY } },
  plugins: [
    {
      name: "bare-page",
      resolveId: (id) => (id === BARE_ENTRY ? id : null),
      load: (id) => (id === BARE_ENTRY ? BARE_PAGE : null),
    },
  ],
});

printRatio("Code for Home", compressedKb(loaded), compressedKb(bare), 3, "kB");
const early = loaded
  .flatMap(({ moduleIds }) => moduleIds)
  .filter((id) => LATER_CODE.test(id) && !WAY_TO_IT.test(id));
for (const id of early) console.info(id);
printCount("Modules in it that should come later", early.length, 0);

async function scriptsLoadedForHome() {
  const app = await new Application(await setUpHome()).start();
  try {
    const page = await visit(app, "/");
    await page.waitForLoadState("networkidle");
    const paths = await page.evaluate(() =>
      performance.getEntriesByType("resource").map(({ name }) => new URL(name).pathname),
    );
    return new Set(paths.filter((path) => path.endsWith(".js")));
  } finally {
    await app.dispose();
  }
}

async function chunksOf(config: InlineConfig) {
  const inMemory = {
    ...config,
    logLevel: "error",
    build: { ...config.build, write: false },
  } as const;
  const { output } = (await build(inMemory)) as Rolldown.RolldownOutput;
  return output.filter((file) => file.type === "chunk");
}

function compressedKb(chunks: { code: string }[]) {
  return Math.round(chunks.reduce((sum, { code }) => sum + gzipSync(code).length, 0) / 1000);
}
