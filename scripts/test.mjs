// Everything that CI checks. The first stage that fails ends the run, so its report stands last.
import { availableParallelism } from "node:os";
import { ensureBrowser, ensurePackages } from "./build/prerequisites.mjs";
import { runInForeground } from "./build/run-in-foreground.mjs";

// Each end-to-end test runs a host, a browser and a sidecar, which often wait for one another.
const applications = Math.max(1, Math.floor(availableParallelism() * 0.75));

const STAGES = {
  "Types and lint": ["npm", "run", "--silent", "check"],
  "Unit and integration tests": ["npx", "vitest", "run", "--project=host", "--project=pages"],
  "End-to-end tests": ["npx", "vitest", "run", "--project=e2e", `--maxWorkers=${applications}`],
};

await ensurePackages();
await ensureBrowser();
for (const [stage, [command = "", ...args]] of Object.entries(STAGES)) {
  console.info(`\n── ${stage}`);
  if ((await runInForeground(command, args)) !== 0) {
    console.error(`\nFailed: ${stage}.`);
    process.exit(1);
  }
}
