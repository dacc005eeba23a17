import { execFileSync } from "node:child_process";
import { readdirSync, readFileSync } from "node:fs";
import { setTimeout as delay } from "node:timers/promises";
import { hasErrorCode } from "../../frame/storage-errors";

const CHECK_PERIOD_MS = 100;

/** Ends what is left of a worker, but never signals a process that may be somebody else's. */
export async function endWorker(pid: number, sidecarPid: number | undefined, graceMs: number) {
  const identity = workerProcessIdentity(pid, sidecarPid);
  if (identity === "unverified") {
    throw new Error(`Refusing to abandon live, unverified inference worker pid=${pid}`);
  }
  if (identity === "matching") await terminateWorkerProcessGroup(pid, graceMs);
}

async function terminateWorkerProcessGroup(pid: number, graceMs: number) {
  const isGone = () => !leaderIsAlive(pid) && !workerProcessGroupIsAlive(pid);
  for (const name of ["SIGTERM", "SIGKILL"] as const) {
    if (workerProcessGroupIsAlive(pid)) signal(-pid, name);
    for (let waitedMs = 0; waitedMs < graceMs && !isGone(); waitedMs += CHECK_PERIOD_MS) {
      await delay(CHECK_PERIOD_MS);
    }
    if (isGone()) return;
  }
  throw new Error(`Inference worker group pgid=${pid} or its leader did not exit after SIGKILL`);
}

function workerProcessIdentity(pid: number, sidecarPid: number | undefined) {
  // No other process can get a leader's pid while its group lives, so such a rest is the worker's.
  if (!leaderIsAlive(pid)) return workerProcessGroupIsAlive(pid) ? "matching" : "dead";
  const { groupId, command = "" } = describeProcess(pid) ?? {};
  const words = ` ${command.replace(/\s+/g, " ")} `;
  if (
    groupId === pid &&
    words.includes(" worker ") &&
    words.includes(` --parent-pid ${sidecarPid} `)
  ) {
    return "matching";
  }
  return leaderIsAlive(pid) ? "unverified" : "dead";
}

function describeProcess(pid: number) {
  try {
    if (process.platform === "linux") {
      // A minimal Linux has no `ps`.
      const command = readFileSync(`/proc/${pid}/cmdline`, "utf8").replaceAll("\0", " ");
      return { groupId: linuxProcess(pid)?.groupId, command };
    }
    const args = ["-ww", "-p", String(pid), "-o", "pgid=", "-o", "command="];
    const [, group, command] =
      /^\s*(\d+)\s+(.+)/s.exec(execFileSync("ps", args, { encoding: "utf8" })) ?? [];
    return { groupId: Number(group), command };
  } catch {
    return undefined;
  }
}

// On Linux a killed process whose parent is gone can stay a zombie for long, and still takes
// signals. It does nothing any more, so it counts as dead.

function leaderIsAlive(pid: number) {
  return signal(pid, 0) && (process.platform !== "linux" || linuxProcess(pid)?.isRunning === true);
}

function workerProcessGroupIsAlive(groupId: number) {
  try {
    if (!signal(-groupId, 0)) return false;
  } catch (error) {
    if (!hasErrorCode(error, "EPERM")) throw error;
  }
  if (process.platform !== "linux") return true;
  return readdirSync("/proc")
    .filter((name) => /^\d+$/.test(name))
    .map((name) => linuxProcess(Number(name)))
    .some((member) => member?.groupId === groupId && member.isRunning);
}

function linuxProcess(pid: number) {
  try {
    const stat = readFileSync(`/proc/${pid}/stat`, "utf8");
    const [state, , groupId] = stat.slice(stat.lastIndexOf(")") + 2).split(" ");
    return { groupId: Number(groupId), isRunning: state !== "Z" && state !== "X" };
  } catch {
    // It ended while we looked.
    return undefined;
  }
}

/** False when there is no such process or group. */
function signal(target: number, name: NodeJS.Signals | 0) {
  try {
    return process.kill(target, name);
  } catch (error) {
    if (hasErrorCode(error, "ESRCH")) return false;
    throw error;
  }
}
