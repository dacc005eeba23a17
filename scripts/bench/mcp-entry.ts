// What the MCP helper loads and how long that takes, against loading the desktop application.
import { spawnSync } from "node:child_process";
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { claimInstanceLock } from "../../platform/desktop/chromium/single-instance";
import { writeLauncher } from "../build/launchers.mjs";
import { EXECUTABLE, HOST_ENTRY, MCP_EXECUTABLE } from "../build/locations.mjs";
import { buildApplication } from "../build/steps.mjs";
import { compare, printRatio } from "./support/measure";

await buildApplication(["host"]);
const folder = mkdtempSync(join(tmpdir(), "tolmira-bench-"));
// With the lock taken, the application loads all of its code and then quits at once.
claimInstanceLock(folder, () => {});

const emptyProgram = join(folder, "empty");
writeFileSync(`${emptyProgram}.mjs`, "");
writeLauncher(emptyProgram, `${emptyProgram}.mjs`);

function run(executable: string, env = {}) {
  const args = [`--user-data-dir=${folder}`];
  spawnSync(executable, args, { env: { ...process.env, HOME: folder, ...env } });
}

const { node, helper, host } = await compare(
  {
    node: () => run(emptyProgram),
    helper: () => run(MCP_EXECUTABLE),
    host: () => run(EXECUTABLE),
  },
  15,
);
printRatio("The helper's entry, less Node's own start", helper - node, host - node, 0.25);

const modules = modulesLoadedByHelper();
const heavy = modules.filter((name) => /pglite|drizzle|express|main\/db|renderer\//.test(name));
console.info(`It loads ${modules.length} modules; of database, server and pages: ${heavy.length}`);
if (modules.length === 0 || heavy.length > 0) process.exitCode = 1;
rmSync(folder, { recursive: true });
process.exit();

/** Node's coverage trace names the files that ran, and the bundler's comments what is in each. */
function modulesLoadedByHelper() {
  const traces = join(folder, "trace");
  run(MCP_EXECUTABLE, { NODE_V8_COVERAGE: traces });
  return readdirSync(traces)
    .flatMap(
      (name): { url: string }[] => JSON.parse(readFileSync(join(traces, name), "utf8")).result,
    )
    .filter(({ url }) => url.startsWith("file:"))
    .map(({ url }) => fileURLToPath(url))
    .flatMap((path) =>
      path.startsWith(join(dirname(HOST_ENTRY), "node_modules"))
        ? [path]
        : (readFileSync(path, "utf8").match(/(?<=^\/\/ )\S+\.[cm]?[jt]sx?$/gm) ?? []),
    );
}
