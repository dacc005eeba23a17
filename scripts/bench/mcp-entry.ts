// From the helper's start to its list of tools, against a bare server of the same kit.
import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { build } from "esbuild";
import { writeLauncher } from "../build/launchers.mjs";
import { fromRoot, MCP_EXECUTABLE } from "../build/locations.mjs";
import { buildApplication } from "../build/steps.mjs";
import { loadedModules } from "./support/loaded-modules";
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

/**
 * The protocol's handshake and the one question that matters. The middle message has no `id`
 * because it is a notification, so no answer to it is expected.
 */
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
  // All three messages are written without waiting for the answer to `initialize`, so the time has
  // no pauses of the bench in it.
  for (const message of OPENING)
    child.stdin.write(`${JSON.stringify({ jsonrpc: "2.0", ...message })}\n`);
  // The answer to `initialize` has a `result` without `tools` and is passed over; the list ends
  // the loop.
  for await (const line of createInterface(child.stdout)) if (JSON.parse(line).result?.tools) break;
  // Killing spares the measurement an orderly shutdown, and awaiting the exit keeps one round's
  // process from running into the next.
  child.kill("SIGKILL");
  await once(child, "exit");
}

const { bare, helper } = await compare(
  { bare: () => listTools(bareServer), helper: () => listTools(MCP_EXECUTABLE) },
  15,
);
printRatio("From the helper's start to its tools", helper, bare, 1.3);

const traces = join(folder, "traces");
// A run of its own, because Node writes its coverage on a regular exit and not after SIGKILL.
// Without input the helper's stdin ends at once.
spawnSync(MCP_EXECUTABLE, { env: { HOME: folder, NODE_V8_COVERAGE: traces } });
/**
 * The lookahead makes an exception within the database folder: `main/db/schema` would count as
 * heavy, `main/db/engine-code` doesn't.
 */
const heavy = loadedModules(traces).filter((name) =>
  /pglite|drizzle|express|main\/db\/(?!engine-code)|renderer\//.test(name),
);
printCount("Modules of database, server and pages that it loads", heavy.length, 0);
rmSync(folder, { recursive: true });
