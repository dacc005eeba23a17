import { randomUUID } from "node:crypto";
import {
  closeSync,
  constants,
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
import { isPrivate } from "../storage/file-ownership";

// Application and helper meet through files and a socket that no other user can read or replace.

export const SOCKET_NAME = "mcp.sock";
export const SOCKET_FOLDER_PREFIX = "tlm-mcp-";

export function runtimeDirectory(userData: string, packaged: boolean) {
  return join(userData, packaged ? "mcp-production" : "mcp-development");
}

function requirePrivateDirectory(directory: string, create = false) {
  if (create) mkdirSync(directory, { recursive: true, mode: 0o700 });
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
    realpathSync(dirname(folder)) !== realpathSync(tmpdir())
  ) {
    throw new Error("Invalid MCP socket location");
  }
  requirePrivateDirectory(folder);
}

/** Undefined when the folder or the file is missing. */
export function readPrivateJson(directory: string, name: string, maxBytes: number): unknown {
  return unlessAbsent(() => {
    requirePrivateDirectory(directory);
    const file = openSync(
      join(directory, name),
      constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK,
    );
    try {
      const stats = fstatSync(file);
      if (!stats.isFile() || !isPrivate(stats) || stats.size > maxBytes) {
        throw new Error("Invalid MCP runtime file");
      }
      return { content: JSON.parse(readFileSync(file, "utf8")) };
    } finally {
      closeSync(file);
    }
  })?.content;
}

/** A reader sees the old content or the new. Not synced: the next start writes it again. */
export function writePrivateJson(directory: string, name: string, content: object) {
  requirePrivateDirectory(directory, true);
  const temporary = join(directory, `${randomUUID()}.tmp`);
  try {
    writeFileSync(temporary, JSON.stringify(content), { flag: "wx", mode: 0o600 });
    renameSync(temporary, join(directory, name));
  } finally {
    rmSync(temporary, { force: true });
  }
}
