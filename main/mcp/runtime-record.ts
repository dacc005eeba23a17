import { isIntegerBetween, isRecord } from "../../shared/guards";
import { readPrivateJson, writePrivateJson } from "./private-files";

/** How a helper finds the application. It stays behind when the application ends. */
export interface McpRuntimeRecord {
  version: 1;
  pid: number;
  /** When that process started, in the system's words. After a crash the pid may be anybody's. */
  startedAt?: unknown;
  instanceId: string;
  enabled: boolean;
  socketPath: string | null;
}

const FILE_NAME = "runtime.json";
const MAX_BYTES = 4096;

export function readRuntime(directory: string): McpRuntimeRecord | null {
  const record = readPrivateJson(directory, FILE_NAME, MAX_BYTES);
  if (record === undefined) return null;
  if (!isRuntimeRecord(record)) throw new Error("Invalid MCP runtime record");
  if (record.enabled !== (record.socketPath !== null)) throw new Error("Invalid MCP runtime state");
  return record;
}

export function writeRuntime(directory: string, record: McpRuntimeRecord) {
  writePrivateJson(directory, FILE_NAME, record);
}

/** Another user's process is not our application, so it counts as gone. */
export function processIsAlive(pid: number) {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

function isRuntimeRecord(value: unknown): value is McpRuntimeRecord {
  return (
    isRecord(value) &&
    value.version === 1 &&
    isIntegerBetween(value.pid, 1) &&
    typeof value.instanceId === "string" &&
    typeof value.enabled === "boolean" &&
    (value.socketPath === null || typeof value.socketPath === "string")
  );
}
