/*
 * Locates the helper's program and looks after the two files that belong to one launch, a socket
 * and a PID file. The caller asks for fresh paths, hands them to the helper, has the files checked
 * once the helper has made them, and removes them at the end. The checks use lstat, so a symbolic
 * link is judged as a link and doesn't pass for the file it points to. Nothing is remembered here
 * between calls.
 */
import { randomBytes } from "node:crypto";
import { lstatSync, readFileSync, rmSync, type Stats } from "node:fs";
import { dirname, join } from "node:path";
import { app } from "#desktop";
import { hasExactKeys } from "../../../shared/guards";
import { resourcePath } from "../../frame/application-paths";
import { unlessAbsent } from "../../frame/storage-errors";
import { isOwn, isPrivate } from "../../storage/file-ownership";
import { ensurePrivateFolder, socketFolderPath } from "../helper-surroundings";
import { type HelperIdentity, helperFault, namesHelper } from "./helper-protocol";

const PROGRAM = "tolmira-magenta-live";

export function helperCommand() {
  const command = app.isPackaged
    ? resourcePath("magenta-live", PROGRAM)
    : join(app.getAppPath(), "sidecar", "magenta-live", "dist", PROGRAM);
  const cwd = dirname(command);
  const program = lstatSync(command);
  // 0o111 covers the execute bits of owner, group and others: mode 0o755 passes, 0o644 doesn't.
  if (!program.isFile() || (program.mode & 0o111) === 0)
    throw helperFault("is not a safe executable");
  if (!lstatSync(join(cwd, "mlx.metallib")).isFile())
    throw helperFault("Metal library is not a safe file");
  return { command, cwd };
}

/** Where one launch is to create its two files. */
export function runtimePaths() {
  // One random stem of 32 hex digits serves both files, so launches side by side don't meet in
  // this folder.
  const name = join(privateRuntimeDirectory(), randomBytes(16).toString("hex"));
  return { socketPath: `${name}.sock`, pidPath: `${name}.pid` };
}

export function validateSocket(socketPath: string) {
  const stats = lstatSync(socketPath);
  if (!stats.isSocket() || !isPrivate(stats)) throw helperFault("created an unsafe socket");
}

export function validatePidFile(pidPath: string, identity: HelperIdentity) {
  const stats = lstatSync(pidPath);
  if (!stats.isFile() || !isPrivate(stats)) throw helperFault("created an unsafe PID file");
  // The size is checked before the file is read into memory. Two bytes are the shortest JSON
  // object, "{}".
  if (stats.size < 2 || stats.size > 1024) throw helperFault("PID file has an invalid size");
  const record: unknown = JSON.parse(readFileSync(pidPath, "ascii"));
  if (!hasExactKeys(record, ["instanceId", "parentPid", "pid"])) {
    throw helperFault("PID record has invalid fields");
  }
  if (!namesHelper(record, identity)) throw helperFault("PID identity mismatch");
}

export function removeSocket(socketPath: string) {
  removeOwn(socketPath, "socket", (stats) => stats.isSocket());
}

export function removePidFile(pidPath: string) {
  removeOwn(pidPath, "PID file", (stats) => stats.isFile());
}

/**
 * An absent file counts as removed, so removal can be repeated. A file of another kind or owner
 * stays where it is and the call throws.
 */
function removeOwn(path: string, noun: string, isOfItsKind: (stats: Stats) => boolean) {
  const stats = unlessAbsent(() => lstatSync(path));
  if (!stats) return;
  if (!isOfItsKind(stats) || !isOwn(stats)) {
    throw new Error(`Refusing to remove an unsafe Magenta live ${noun}`);
  }
  rmSync(path, { force: true });
}

function privateRuntimeDirectory() {
  const parent = ensurePrivateFolder(socketFolderPath(), {
    notAFolder: "Unsafe Tolmira runtime directory",
  });
  return ensurePrivateFolder(join(parent, "magenta-live"), {
    notAFolder: "Unsafe Magenta live runtime directory",
  });
}
