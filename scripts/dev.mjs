// The unpackaged run: pages come from Vite's server and reload as they are edited.
import { fromRoot, HOST_ENTRY, RESOURCES } from "./build/locations.mjs";
import { ensureBrowser, ensurePackages } from "./build/prerequisites.mjs";
import { runInForeground } from "./build/run-in-foreground.mjs";
import { buildApplication, linkDevelopmentPrograms } from "./build/steps.mjs";

ensurePackages();
await buildApplication(["host", "bridges", "resources"]);
linkDevelopmentPrograms();
if (process.argv.includes("--programs-only")) process.exit(0);

ensureBrowser();
const { createServer } = await import("vite");
const pageServer = await createServer({
  configFile: fromRoot("vite.config.ts"),
  server: { host: "127.0.0.1" },
});
await pageServer.listen();
const status = await runInForeground(process.execPath, [HOST_ENTRY, ...process.argv.slice(2)], {
  TOLMIRA_RESOURCES: RESOURCES,
  TOLMIRA_DEV_RENDERER_URL: pageServer.resolvedUrls?.local[0] ?? "",
});
await pageServer.close();
process.exit(status);
