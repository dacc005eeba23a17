// The unpackaged run: pages come from Vite's server and reload as they are edited.
import { fromRoot } from "./build/locations.mjs";
import { ensureBrowser, ensurePackages } from "./build/prerequisites.mjs";
import { runInForeground } from "./build/run-in-foreground.mjs";
import {
  buildApplication,
  linkDevelopmentPrograms,
  writeDevelopmentExecutables,
} from "./build/steps.mjs";

await ensurePackages();
// The pages too: launched by an MCP helper, the application has no page server.
await buildApplication();
linkDevelopmentPrograms();
if (process.argv.includes("--programs-only")) process.exit(0);

await ensureBrowser();
const { createServer } = await import("vite");
const pageServer = await createServer({
  configFile: fromRoot("vite.config.ts"),
  server: { host: "127.0.0.1" },
});
await pageServer.listen();
const status = await runInForeground(writeDevelopmentExecutables(), process.argv.slice(2), {
  TOLMIRA_DEV_RENDERER_URL: pageServer.resolvedUrls?.local[0] ?? "",
});
await pageServer.close();
process.exit(status);
