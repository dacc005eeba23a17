import { spawn } from "node:child_process";
import { once } from "node:events";
import { ROOT } from "./locations.mjs";

/**
 * Runs a program on this terminal, passes signals on to it, and answers its exit status.
 * @param {string} command
 * @param {string[]} args
 * @param {Record<string, string>} [env]
 * @returns {Promise<number>}
 */
export async function runInForeground(command, args, env = {}) {
  const child = spawn(command, args, {
    cwd: ROOT,
    stdio: "inherit",
    env: { ...process.env, ...env },
  });
  const pass = (/** @type {NodeJS.Signals} */ signal) => child.kill(signal);
  process.on("SIGINT", pass).on("SIGTERM", pass);
  const [status] = await once(child, "exit");
  process.off("SIGINT", pass).off("SIGTERM", pass);
  return status ?? 1;
}
