/*
 * Decides whether a live process is the given sidecar's worker, then ends its whole process group.
 * Identity is settled before a signal goes out: a dead worker needs nothing, a match is
 * terminated, and a live process that can't be matched makes the call throw. Termination sends
 * SIGTERM first and SIGKILL only if something survives the grace period. The worker's pid serves
 * as its group id too, so a match requires that it leads its group.
 */
import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { setTimeout as delay } from "node:timers/promises";
import {
  isProcessAlive,
  linuxProcess,
  probeProcessGroup,
  signalProcessGroup,
} from "../../frame/process-groups";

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
  const isGone = () => !isProcessAlive(pid) && !workerProcessGroupIsAlive(pid);
  for (const name of ["SIGTERM", "SIGKILL"] as const) {
    if (workerProcessGroupIsAlive(pid)) signalProcessGroup(pid, name);
    // Each signal gets a grace period of its own, in whole steps: a `graceMs` of 250 gives up to
    // three waits, 300 ms, per signal.
    for (let waitedMs = 0; waitedMs < graceMs && !isGone(); waitedMs += CHECK_PERIOD_MS) {
      await delay(CHECK_PERIOD_MS);
    }
    if (isGone()) return;
  }
  throw new Error(`Inference worker group pgid=${pid} or its leader did not exit after SIGKILL`);
}

function workerProcessIdentity(pid: number, sidecarPid: number | undefined) {
  // No other process can get a leader's pid while its group lives, so such a rest is the worker's.
  if (!isProcessAlive(pid)) return workerProcessGroupIsAlive(pid) ? "matching" : "dead";
  const { groupId, command = "" } = describeProcess(pid) ?? {};
  // Single spaces around each word let whole words be compared, so that parent 12 doesn't match
  // `--parent-pid 123`.
  const words = ` ${command.replace(/\s+/g, " ")} `;
  if (
    groupId === pid &&
    words.includes(" worker ") &&
    words.includes(` --parent-pid ${sidecarPid} `)
  ) {
    return "matching";
  }
  return isProcessAlive(pid) ? "unverified" : "dead";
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
    // Without a match the group becomes NaN, which equals no pid, so the process can't count as
    // matching.
    return { groupId: Number(group), command };
  } catch {
    return undefined;
  }
}

function workerProcessGroupIsAlive(groupId: number) {
  return probeProcessGroup(groupId) !== "exited";
}
