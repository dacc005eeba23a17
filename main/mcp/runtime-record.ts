import { isIntegerBetween, isRecord } from "../../shared/guards";
import { processStartTime } from "../frame/process-groups";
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

/** A record that can't be read counts as none: the application's next start writes another. */
export function readRuntime(directory: string): McpRuntimeRecord | null {
  const record = readPrivateJson(directory, FILE_NAME, MAX_BYTES);
  return isRuntimeRecord(record) ? record : null;
}

export function writeRuntime(directory: string, record: McpRuntimeRecord) {
  writePrivateJson(directory, FILE_NAME, record);
}

export function isRunning({ pid, startedAt }: McpRuntimeRecord) {
  return typeof startedAt === "string" && processStartTime(pid) === startedAt;
}

function isRuntimeRecord(value: unknown): value is McpRuntimeRecord {
  return (
    isRecord(value) &&
    value.version === 1 &&
    isIntegerBetween(value.pid, 1) &&
    typeof value.instanceId === "string" &&
    (value.enabled === true
      ? typeof value.socketPath === "string"
      : value.enabled === false && value.socketPath === null)
  );
}
