import { once } from "node:events";
import { connect } from "node:net";
import { setTimeout as delay } from "node:timers/promises";
import { hasErrorCode } from "../frame/error-codes";
import { isInOwnTemporaryFolder, requirePrivateSocket } from "./private-files";
import { isRunning, readRuntime } from "./runtime-record";

/** Its message is shown to the AI client as it is. */
export class McpConnectionError extends Error {
  override name = "McpConnectionError";
}

export interface McpBridgeOptions {
  directory: string;
  launch(): Promise<void>;
  signal: AbortSignal;
  timeoutMs?: number;
}

const LOOK_AGAIN_MS = 100;

/** Connects to the application's socket. An application that isn't running is launched, once. */
export async function connectMcpBridge({
  directory,
  launch,
  signal,
  timeoutMs = 45_000,
}: McpBridgeOptions) {
  const deadline = performance.now() + timeoutMs;
  let launched = false;
  while (!signal.aborted && performance.now() < deadline) {
    const record = readRuntime(directory);
    if (record && isRunning(record)) {
      if (!record.socketPath) {
        throw new McpConnectionError("Enable MCP in Tolmira Settings, then try the tool again.");
      }
      if (!isInOwnTemporaryFolder(record.socketPath)) {
        throw new McpConnectionError(
          "Tolmira now runs with another temporary folder. Copy the MCP configuration from Tolmira Settings into this client again, then restart its connection.",
        );
      }
      const socket = await connectIfListening(record.socketPath, signal);
      if (socket) return { socket, record };
    } else if (!launched) {
      launched = true;
      await launch();
    }
    await delay(LOOK_AGAIN_MS, undefined, { signal }).catch(() => {});
  }
  throw new McpConnectionError(
    signal.aborted
      ? "MCP connection closed"
      : "Tolmira did not become ready. Complete setup in the app, then try the tool again.",
  );
}

async function connectIfListening(socketPath: string, signal: AbortSignal) {
  try {
    requirePrivateSocket(socketPath);
    const socket = connect(socketPath);
    await once(socket, "connect", { signal }).catch((error) => {
      socket.destroy();
      throw error;
    });
    return socket;
  } catch (error) {
    if (signal.aborted || hasErrorCode(error, "ENOENT") || hasErrorCode(error, "ECONNREFUSED"))
      return null;
    throw error;
  }
}
