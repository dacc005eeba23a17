import { lstatSync, readFileSync, rmSync } from "node:fs";
import { utimes } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { errorMessage } from "../../../shared/errors";
import { isIntegerBetween, isRecord } from "../../../shared/guards";
import { unlessAbsent } from "../../frame/storage-errors";
import { isOwn, isPrivate } from "../../storage/file-ownership";

interface Launch {
  workerPidPath: string;
  instanceId: string;
  pid: number | undefined;
}

/** The pid that the sidecar announced for its worker, or null while it has none. */
export function readWorkerPid(launch: Launch): number | null {
  try {
    return unlessAbsent(() => parsePidFile(launch));
  } catch (cause) {
    // This refusal keeps the application from quitting, so it says which file to look at.
    throw new Error(`${errorMessage(cause)}: ${launch.workerPidPath}`, { cause });
  }
}

/** macOS removes from /tmp whatever plain file nobody has touched for three days. */
export function keepWorkerPidFile(path: string) {
  const now = new Date();
  // There is none while the sidecar has no worker.
  utimes(path, now, now).catch(() => {});
}

export function removeWorkerRuntimeDirectory(pidPath: string, pid: number) {
  const parent = dirname(pidPath);
  const path = join(parent, `.${basename(pidPath)}.${pid}.runtime`);
  const stats = unlessAbsent(() => lstatSync(path));
  if (!stats) return;
  if (!stats.isDirectory() || !isOwn(stats) || !isPrivate(lstatSync(parent))) {
    throw new Error("Refusing to remove an unsafe inference worker runtime directory");
  }
  rmSync(path, { recursive: true, force: true });
}

export function removeWorkerPidFile(path: string) {
  const stats = unlessAbsent(() => lstatSync(path));
  if (!stats) return;
  if (!stats.isFile() || !isOwn(stats)) {
    throw new Error("Refusing to remove an unsafe sidecar worker PID file");
  }
  rmSync(path, { force: true });
}

function parsePidFile({ workerPidPath, instanceId, pid: sidecarPid }: Launch) {
  const stats = lstatSync(workerPidPath);
  if (!stats.isFile() || !isPrivate(stats)) throw new Error("Unsafe sidecar worker PID file");
  const content: unknown = JSON.parse(readFileSync(workerPidPath, "utf8"));
  const isOurs =
    isRecord(content) && content.instanceId === instanceId && content.parentPid === sidecarPid;
  if (!isOurs || !isIntegerBetween(content.pid, 2)) throw new Error("Invalid sidecar worker PID");
  return content.pid;
}
