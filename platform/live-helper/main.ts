// The stand-in for the live helper: a real-time synthesiser behind the same protocol.
import { spawn } from "node:child_process";
import { rmSync, writeFileSync } from "node:fs";
import { text } from "node:stream/consumers";
import type { LiveHelperBootstrap } from "../../shared/instruments/helper-contract";
import { readScript } from "./script";
import { createHelperServer } from "./server";

const HOST_WATCH_MS = 200;

if (process.argv[2] !== "serve") {
  console.error("Usage: tolmira-magenta-live serve");
  process.exit(64);
}

const bootstrap: LiveHelperBootstrap = JSON.parse(await text(process.stdin));
const { instanceId, parentPid, socketPath, pidPath } = bootstrap;

process.umask(0o077);
process.on("exit", () => {
  for (const path of [socketPath, pidPath]) rmSync(path, { force: true });
});
process.on("SIGTERM", leaveUnlessStubborn).on("SIGINT", leaveUnlessStubborn);
// Detached, and with its input long closed, it has no other way to learn of the host's death.
setInterval(() => process.ppid !== parentPid && process.exit(0), HOST_WATCH_MS);
if (readScript().stubborn) startStubbornChild();

writeFileSync(pidPath, JSON.stringify({ instanceId, parentPid, pid: process.pid }), { flag: "wx" });
createHelperServer(bootstrap, leaveUnlessStubborn).listen(socketPath);

function leaveUnlessStubborn() {
  if (!readScript().stubborn) process.exit(0);
}

/** It outlives the helper, but not the host. */
function startStubbornChild() {
  const program = `process.on("SIGTERM", () => {}); setInterval(() => process.kill(${parentPid}, 0), ${HOST_WATCH_MS})`;
  spawn(process.execPath, ["-e", program], { stdio: "ignore" });
}
