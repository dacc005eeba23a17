import { spawnSync } from "node:child_process";
import { readdirSync, readFileSync } from "node:fs";
import { hasErrorCode } from "./error-codes";

// On Linux a killed process whose parent is gone can stay a zombie for long, and still takes
// signals. It does nothing any more, so it counts as dead.

export type ProcessGroupState = "alive" | "exited" | "inaccessible";

export function probeProcessGroup(groupId: number): ProcessGroupState {
  let state: ProcessGroupState = "alive";
  try {
    if (!signal(-groupId, 0)) return "exited";
  } catch (error) {
    if (!hasErrorCode(error, "EPERM")) throw error;
    state = "inaccessible";
  }
  return process.platform !== "linux" || hasRunningMember(groupId) ? state : "exited";
}

/** A group that has vanished meanwhile is no error. */
export function signalProcessGroup(groupId: number, name: NodeJS.Signals) {
  signal(-groupId, name);
}

export function isProcessAlive(pid: number): boolean {
  return signal(pid, 0) && (process.platform !== "linux" || linuxProcess(pid)?.isRunning === true);
}

/** In the system's own words. With the pid it names one process, for a pid alone is used again. */
export function processStartTime(pid: number): string | undefined {
  if (process.platform === "linux") {
    const found = linuxProcess(pid);
    if (!found?.isRunning) return undefined;
    return `${found.startTicks} ${readFileSync("/proc/sys/kernel/random/boot_id", "utf8").trim()}`;
  }
  const env = { LC_ALL: "C", TZ: "UTC" };
  const { stdout } = spawnSync("/bin/ps", ["-p", String(pid), "-o", "state=,lstart="], {
    env,
    encoding: "utf8",
  });
  return /^\s*[^Z\s]\S*\s+(\S.*\S)/.exec(stdout ?? "")?.[1];
}

export function linuxProcess(pid: number) {
  try {
    const stat = readFileSync(`/proc/${pid}/stat`, "utf8");
    const [state, , groupId, ...rest] = stat.slice(stat.lastIndexOf(")") + 2).split(" ");
    return {
      groupId: Number(groupId),
      isRunning: state !== "Z" && state !== "X",
      startTicks: rest[16],
    };
  } catch {
    // It ended while we looked.
    return undefined;
  }
}

function hasRunningMember(groupId: number) {
  return readdirSync("/proc")
    .filter((name) => /^\d+$/.test(name))
    .map((name) => linuxProcess(Number(name)))
    .some((member) => member?.groupId === groupId && member.isRunning);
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
