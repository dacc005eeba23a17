// Runs benchmarks by name: `npm run bench peaks job-list`.
import { readdirSync } from "node:fs";
import { fromRoot } from "./build/locations.mjs";
import { ensurePackages } from "./build/prerequisites.mjs";
import { runInForeground } from "./build/run-in-foreground.mjs";

const files = new Map(
  readdirSync(fromRoot("scripts/bench"))
    .filter((file) => /\.tsx?$/.test(file))
    .map((file) => [file.replace(/\.tsx?$/, ""), `scripts/bench/${file}`]),
);
const names = process.argv.slice(2);
if (names.length === 0 || !names.every((name) => files.has(name))) {
  console.error(`Name one or more of: ${[...files.keys()].join(", ")}`);
  process.exit(2);
}

ensurePackages();
// As the application's launcher has it.
process.env.UV_THREADPOOL_SIZE ??= "16";
for (const name of names) {
  console.info(`\n── ${name}`);
  const args = ["--expose-gc", "--import", "tsx", files.get(name) ?? ""];
  if ((await runInForeground(process.execPath, args)) !== 0) process.exitCode = 1;
}
