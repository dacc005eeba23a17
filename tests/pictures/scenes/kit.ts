/*
 * Scenes of the interface parts by themselves, on a gallery page. showGallery builds that page and
 * routes its files into the main window; the other scenes then open one part by its button.
 */
import { join } from "node:path";
import { build } from "vite";
import { DIST, fromRoot } from "../../../scripts/build/locations.mjs";
import type { Application } from "../../rig/application";
import { visit } from "../../rig/pages";
import type { Scene } from "../scene";

export const KIT_SCENES: Scene[] = [
  { name: "kit-parts", height: 920, show: showGallery },
  opened("menu", "Menu"),
  opened("sheet", "Sheet"),
  opened("popover", "Popover"),
];

function opened(name: string, button: string): Scene {
  return {
    name: `kit-${name}`,
    async show(app) {
      const page = await showGallery(app);
      // Opened by key, so the pointer does not hover over anything.
      await page.getByRole("button", { name: button, exact: true }).press("Enter");
    },
  };
}

/** The gallery is no part of the product. The window gets it as if the host had served it. */
async function showGallery(app: Application) {
  const outDir = join(DIST, "gallery");
  // The base, the folder name and the route below must agree: a request for /gallery/index.html is
  // read from gallery/index.html under DIST.
  await build({
    configFile: fromRoot("vite.config.ts"),
    root: fromRoot("tests/pictures/gallery"),
    base: "/gallery/",
    logLevel: "warn",
    build: { outDir, emptyOutDir: true },
  });
  await app.mainWindow.route("**/gallery/**", (route) =>
    route.fulfill({ path: join(DIST, new URL(route.request().url()).pathname) }),
  );
  return visit(app, "/gallery/index.html");
}
