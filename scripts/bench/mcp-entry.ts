// From the helper's start to its list of tools, against a bare server of the same kit.
import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { createInterface } from "node:readline";
import { fileURLToPath } from "node:url";
import { build } from "esbuild";
import { writeLauncher } from "../build/launchers.mjs";
import { fromRoot, HOST_ENTRY, MCP_EXECUTABLE } from "../build/locations.mjs";
import { buildApplication } from "../build/steps.mjs";
import { compare, printCount, printRatio } from "./support/measure";

await buildApplication(["host"]);
const folder = mkdtempSync(join(tmpdir(), "tolmira-bench-"));

const bareServer = join(folder, "bare");
await build({
  entryPoints: [fromRoot("scripts/bench/support/bare-mcp-server.ts")],
  outfile: `${bareServer}.mjs`,
  bundle: true,
  platform: "node",
  format: "esm",
});
writeLauncher(bareServer, `${bareServer}.mjs`);

const OPENING = [
  {
    id: 1,
    method: "initialize",
    params: {
      protocolVersion: "2025-11-25",
      capabilities: {},
      clientInfo: { name: "bench", version: "1" },
    },
  },
  { method: "notifications/initialized" },
  { id: 2, method: "tools/list" },
];

async function listTools(executable: string) {
  const child = spawn(executable, { env: { HOME: folder }, stdio: ["pipe", "pipe", "inherit"] });
  for (const message of OPENING)
    child.stdin.write(`${JSON.stringify({ jsonrpc: "2.0", ...message })}\n`);
  for await (const line of createInterface(child.stdout)) if (JSON.parse(line).result?.tools) break;
  child.kill("SIGKILL");
  await once(child, "exit");
}

const { bare, helper } = await compare(
  { bare: () => listTools(bareServer), helper: () => listTools(MCP_EXECUTABLE) },
  15,
);
printRatio("From the helper's start to its tools", helper, bare, 1.3);

const modules = modulesLoadedByHelper();
const heavy = modules.filter((name) =>
  /pglite|drizzle|express|main\/db\/(?!engine-code)|renderer\//.test(name),
);
if (modules.length === 0) throw new Error("The trace names no module.");
printCount("Modules of database, server and pages that it loads", heavy.length, 0);
rmSync(folder, { recursive: true });

/** Node's coverage trace names the files that ran, and the bundler's comments what is in each. */
function modulesLoadedByHelper() {
  const traces = join(folder, "trace");
  spawnSync(MCP_EXECUTABLE, { env: { HOME: folder, NODE_V8_COVERAGE: traces } });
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
