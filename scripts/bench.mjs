// `npm run bench` runs every benchmark, `npm run bench peaks job-list` those named.
// Both end in one table of figures and goals, and fail if a goal is missed.
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fromRoot } from "./build/locations.mjs";
import { ensurePackages } from "./build/prerequisites.mjs";
import { runInForeground } from "./build/run-in-foreground.mjs";

/** @typedef {import("./bench/support/measure").Result} Result */

const known = readdirSync(fromRoot("scripts/bench"))
  .filter((file) => file.endsWith(".ts"))
  .map((file) => file.slice(0, -".ts".length));
const names = process.argv.length > 2 ? process.argv.slice(2) : known;
if (!names.every((name) => known.includes(name))) {
  console.error(`Name none, or some of: ${known.join(", ")}`);
  process.exit(2);
}

await ensurePackages();
// As the application's launcher has it.
process.env.UV_THREADPOOL_SIZE ??= "16";
// The benchmark that runs gets the signal too. What was measured until then is still shown.
let isInterrupted = false;
for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => (isInterrupted = true));

const results = [];
for (const name of names) {
  if (isInterrupted) break;
  results.push(...(await run(name)).map((result) => ({ name, ...result })));
}

printTable([
  ["Benchmark", "Figure", "Goal", "Verdict", "Measured"],
  ...results.map(({ name, figure, goal, verdict, what }) => [name, figure, goal, verdict, what]),
]);
const heldCount = results.filter(({ verdict }) => verdict === "holds").length;
console.info(`\n${heldCount} of ${results.length} hold, after ${Math.round(process.uptime())} s.`);
if (isInterrupted || heldCount < results.length) process.exitCode = 1;

/** @returns {Promise<Result[]>} */
async function run(/** @type {string} */ name) {
  console.info(`\n── ${name}`);
  const startedAt = process.uptime();
  const folder = mkdtempSync(join(tmpdir(), "tolmira-bench-"));
  const path = join(folder, "results");
  writeFileSync(path, "");
  const args = ["--expose-gc", "--import", "tsx", `scripts/bench/${name}.ts`];
  const status = await runInForeground(process.execPath, args, { TOLMIRA_BENCH_RESULTS: path });
  const lines = readFileSync(path, "utf8").split("\n").filter(Boolean);
  rmSync(folder, { recursive: true });
  console.info(`(${Math.round(process.uptime() - startedAt)} s)`);

  const reported = lines.map((line) => JSON.parse(line));
  if (status === 0 && reported.length > 0) return reported;
  const what = status === 0 ? "It measured nothing" : `It ended with status ${status}`;
  return [...reported, { what, figure: "", goal: "", verdict: "FAILED" }];
}

function printTable(/** @type {string[][]} */ rows) {
  const widthOf = (/** @type {number} */ column) =>
    Math.max(...rows.map((row) => row[column]?.length ?? 0));
  console.info("");
  for (const row of rows) {
    const cells = row.map((cell, column) => cell.padEnd(widthOf(column)));
    console.info(cells.join("  ").trimEnd());
  }
}
