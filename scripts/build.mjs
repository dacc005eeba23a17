// Lays out dist/Tolmira.app.
import { ensurePackages } from "./build/prerequisites.mjs";
import { buildApplication } from "./build/steps.mjs";

ensurePackages();
await buildApplication();
