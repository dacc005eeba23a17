// Lays out dist/Tolmira.app, and with `--electron` dist/electron beside it.
import { ensurePackages } from "./build/prerequisites.mjs";
import { buildApplication, buildForElectron } from "./build/steps.mjs";

await ensurePackages();
await (process.argv.includes("--electron") ? buildForElectron() : buildApplication());
