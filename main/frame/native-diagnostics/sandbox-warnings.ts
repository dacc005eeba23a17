import { isAbsolute, relative } from "node:path";
import { isIntegerBetween, isRecord } from "../../../shared/guards";

/** The sandbox refused a file of the bundle to one of our processes. Paths are inside the bundle. */
interface NativeSandboxWarning {
  at: string;
  pid: number;
  threadId?: number;
  resource: string;
  processImage: string;
  errno: number;
}

export const SANDBOX_SUBSYSTEM = "com.apple.libsystem.sandbox";
export const WARNING_PREFIX = "sandbox_extension_issue_file failed for ";

const MAX_LINE_LENGTH = 16_384;
const MAX_PATH_LENGTH = 2048;
const PATH_AND_ERRNO = /^(.*): (\d+)(?: \([^\r\n]*\))?\s*$/s;

/** Null for a line of the system log that is anything else, or is malformed. */
export function parseNativeSandboxWarning(
  line: string,
  bundlePath: string,
): NativeSandboxWarning | null {
  const { subsystem, eventMessage, processImagePath, processID, threadID, timestamp } =
    entryOf(line);
  if (
    subsystem !== SANDBOX_SUBSYSTEM ||
    typeof eventMessage !== "string" ||
    !eventMessage.startsWith(WARNING_PREFIX)
  )
    return null;

  const [, path, number] = PATH_AND_ERRNO.exec(eventMessage.slice(WARNING_PREFIX.length)) ?? [];
  const resource = insideBundle(path, bundlePath);
  const processImage = insideBundle(processImagePath, bundlePath);
  const errno = Number(number);
  const time = typeof timestamp === "string" ? Date.parse(timestamp) : Number.NaN;
  if (
    !resource ||
    !processImage ||
    !isIntegerBetween(processID, 1) ||
    !Number.isSafeInteger(errno) ||
    Number.isNaN(time)
  )
    return null;

  const thread = isIntegerBetween(threadID, Number.MIN_SAFE_INTEGER) && { threadId: threadID };
  return {
    at: new Date(time).toISOString(),
    pid: processID,
    ...thread,
    resource,
    processImage,
    errno,
  };
}

/** Takes text in chunks and hands on whole lines. One that is too long is dropped, never held. */
export function boundedDiagnosticLines(receive: (line: string) => void) {
  /** Null while the rest of a long line is passing. */
  let pending: string | null = "";
  return (chunk: string) => {
    for (const [index, piece] of chunk.split("\n").entries()) {
      if (index > 0) {
        if (pending) receive(pending);
        pending = "";
      }
      if (pending !== null)
        pending = pending.length + piece.length > MAX_LINE_LENGTH ? null : pending + piece;
    }
  };
}

function insideBundle(value: unknown, bundlePath: string) {
  if (
    typeof value !== "string" ||
    value.length > MAX_PATH_LENGTH ||
    !value.startsWith(`${bundlePath}/`)
  )
    return null;
  const path = relative(bundlePath, value);
  const leaves = path === "" || path === ".." || path.startsWith("../") || isAbsolute(path);
  return leaves ? null : path.replace(/[\r\n\t]/g, " ");
}

function entryOf(line: string) {
  if (line.length > MAX_LINE_LENGTH || !line.startsWith("{")) return {};
  try {
    const entry: unknown = JSON.parse(line);
    return isRecord(entry) ? entry : {};
  } catch {
    return {};
  }
}
