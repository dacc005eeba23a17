import { randomUUID } from "node:crypto";
import {
  chmodSync,
  closeSync,
  constants,
  existsSync,
  fstatSync,
  lstatSync,
  mkdirSync,
  openSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import { unlessAbsent } from "../frame/storage-errors";
import { isOwn, isPrivate } from "../storage/file-ownership";

// Application and helper meet through files and a socket that no other user can read or replace.

export const SOCKET_NAME = "mcp.sock";
export const SOCKET_FOLDER_PREFIX = "tlm-mcp-";

export function runtimeDirectory(userData: string, packaged: boolean) {
  return join(userData, packaged ? "mcp-production" : "mcp-development");
}

/** An unpacked backup leaves the folder open to others. Whoever owns it may close it again. */
function closeToOthers(directory: string) {
  const stats = lstatSync(directory);
  if (stats.isDirectory() && isOwn(stats) && !isPrivate(stats)) chmodSync(directory, 0o700);
  requirePrivateDirectory(directory);
}

function requirePrivateDirectory(directory: string) {
  const stats = lstatSync(directory);
  if (!stats.isDirectory() || !isPrivate(stats)) {
    throw new Error("MCP runtime directory is not private to the current user");
  }
}

export function requirePrivateSocket(socketPath: string) {
  requirePrivateSocketFolder(socketPath);
  const stats = lstatSync(socketPath);
  if (!stats.isSocket() || !isPrivate(stats)) throw new Error("Invalid MCP socket permissions");
}

export function requirePrivateSocketFolder(socketPath: string) {
  const folder = dirname(socketPath);
  if (
    basename(socketPath) !== SOCKET_NAME ||
    !basename(folder).startsWith(SOCKET_FOLDER_PREFIX) ||
    !isInOwnTemporaryFolder(socketPath)
  ) {
    throw new Error("Invalid MCP socket location");
  }
  requirePrivateDirectory(folder);
}

/** False when the process that made the socket has another temporary folder than this one. */
export function isInOwnTemporaryFolder(socketPath: string) {
  const [made, own] = [dirname(dirname(socketPath)), tmpdir()].map((folder) =>
    unlessAbsent(() => realpathSync(folder)),
  );
  return made !== null && made === own;
}

/** Undefined when there is no such file, or none that can be understood and trusted. */
export function readPrivateJson(directory: string, name: string, maxBytes: number): unknown {
  if (!existsSync(directory)) return undefined;
  closeToOthers(directory);
  try {
    return JSON.parse(readPrivateFile(join(directory, name), maxBytes));
  } catch {
    return undefined;
  }
}

function readPrivateFile(path: string, maxBytes: number) {
  const file = openSync(path, constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK);
  try {
    const stats = fstatSync(file);
    if (!stats.isFile() || !isPrivate(stats) || stats.size > maxBytes) {
      throw new Error("Invalid MCP runtime file");
    }
    return readFileSync(file, "utf8");
  } finally {
    closeSync(file);
  }
}

/** A reader sees the old content or the new. Not synced: the next start writes it again. */
export function writePrivateJson(directory: string, name: string, content: object) {
  mkdirSync(directory, { recursive: true, mode: 0o700 });
  closeToOthers(directory);
  const temporary = join(directory, `${randomUUID()}.tmp`);
  try {
    writeFileSync(temporary, JSON.stringify(content), { flag: "wx", mode: 0o600 });
    renameSync(temporary, join(directory, name));
  } finally {
    rmSync(temporary, { force: true });
  }
}
