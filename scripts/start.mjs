// Installs what is missing, builds what changed, and runs the installed application.
import { EXECUTABLE } from "./build/locations.mjs";
import { ensureBrowser, ensurePackages } from "./build/prerequisites.mjs";
import { runInForeground } from "./build/run-in-foreground.mjs";
import { buildApplication } from "./build/steps.mjs";

ensurePackages();
await ensureBrowser();
await buildApplication();
process.exit(await runInForeground(EXECUTABLE, process.argv.slice(2)));
