/*
 * Relays tool calls from an AI client on a pair of streams to the running application over a
 * socket. The tool list is answered here, so the application is reached only once a tool is
 * called. `McpConnector` then reuses the connection it holds or makes one, after checking the held
 * one against the runtime record. An abort, the end of the input or a stream error closes both
 * sides, and `closed` resolves when that is over.
 */
import type { Readable, Writable } from "node:stream";
import type { Client } from "@modelcontextprotocol/client";
import { StdioServerTransport } from "@modelcontextprotocol/server/stdio";
import { errorMessage } from "../../shared/errors";
import { connectMcpBridge, type McpBridgeOptions, McpConnectionError } from "./bridge";
import {
  createCatalogServer,
  errorResult,
  MAX_ANSWER_BYTES,
  MAX_REQUEST_BYTES,
  SocketTransport,
  serve,
} from "./protocol";
import { isRunning, type McpRuntimeRecord, readRuntime } from "./runtime-record";

// Every helper loads what this module imports: keep database and windows out of it.

interface McpConnectorOptions extends McpBridgeOptions {
  version: string;
  input: Readable;
  output: Writable;
}

const INITIALIZATION_LIMIT_MS = 5000;
const GENERAL_FAILURE =
  "Tolmira could not complete this tool call. Check the app and try again. Reuse the same requestId if a generation response was lost.";

/**
 * Listing the tools needs no client, so that half of the kit loads a moment after the start. It must
 * not wait for the first call: a helper lives for days, and the next update removes its chunks.
 */
const loadClientKit = () => import("@modelcontextprotocol/client");
const CLIENT_KIT_DELAY_MS = 500;

/** Relays MCP between the streams and the running application, until the client leaves. */
export function serveMcpConnector(options: McpConnectorOptions) {
  const { input, output, signal } = options;
  // Unreferenced, so the timer alone can't keep the process alive. A failed load is ignored here
  // because `#connect` imports the kit itself and reports the failure to the call.
  setTimeout(() => loadClientKit().catch(() => {}), CLIENT_KIT_DELAY_MS).unref();
  const connector = new McpConnector(options);
  const transport = new StdioServerTransport(input, output, { maxBufferSize: MAX_REQUEST_BYTES });
  const serving = serve(
    () => connector.createServer(),
    transport,
    (error) => {
      console.error(`Tolmira MCP stops: ${error.message}`);
      stop();
    },
  );

  let closing: Promise<void> | undefined;
  let markClosed = () => {};
  const closed = new Promise<void>((resolve) => {
    markClosed = resolve;
  });

  function close() {
    // Several events may ask for the end, often together: all share one shutdown. `closed`
    // resolves even if that shutdown fails.
    closing ??= closeBoth().finally(markClosed);
    return closing;
  }

  async function closeBoth() {
    signal.removeEventListener("abort", stop);
    for (const event of ["end", "close", "error"]) input.off(event, stop);
    output.off("error", stop);
    // Both sides get their chance to close before the first failure is thrown.
    const outcomes = await Promise.allSettled([serving.close(), connector.close()]);
    for (const outcome of outcomes) if (outcome.status === "rejected") throw outcome.reason;
  }

  function stop() {
    close().catch(() => console.error("Tolmira MCP connector could not close cleanly."));
  }

  signal.addEventListener("abort", stop);
  for (const event of ["end", "close", "error"]) input.on(event, stop);
  output.on("error", stop);
  // A stream that ended or a signal that aborted before the listeners were added won't tell again.
  if (signal.aborted || input.readableEnded || input.destroyed) stop();
  return { close, closed };
}

/** Holds one connection to the application, and makes it anew whenever a call needs it. */
class McpConnector {
  readonly #lifetime = new AbortController();
  /** Calls that arrive together share it. */
  #attempt: Promise<Client> | undefined;
  #held: { client: Client; record: McpRuntimeRecord } | undefined;

  constructor(private readonly options: McpConnectorOptions) {}

  createServer() {
    return createCatalogServer(this.options.version, async (name, input, signal) => {
      try {
        signal.throwIfAborted();
        const client = await this.getClient();
        return await client.request(
          { method: "tools/call", params: { name, arguments: input } },
          { signal },
        );
      } catch (error) {
        // Connection errors carry a text fit for the client. Others go to stderr, since stdout may
        // be carrying the protocol, and the client gets a general answer.
        if (error instanceof McpConnectionError) return errorResult(error.message);
        console.error(`Tolmira MCP could not forward ${name}: ${errorMessage(error)}`);
        return errorResult(GENERAL_FAILURE);
      }
    });
  }

  async getClient() {
    this.#lifetime.signal.throwIfAborted();
    if (this.#held && !this.#stillHolds(this.#held.record)) await this.#drop(this.#held.client);
    // `close` may have run while the old client was being dropped, and no new connection may start
    // after it.
    this.#lifetime.signal.throwIfAborted();

    this.#attempt ??= this.#connect();
    const attempt = this.#attempt;
    return attempt.catch((error) => {
      // A failed attempt is cleared so the next call tries again, unless a newer attempt has taken
      // its place.
      if (this.#attempt === attempt) this.#attempt = undefined;
      throw error;
    });
  }

  async close() {
    this.#lifetime.abort();
    // The abort comes first, so an attempt under way can give up instead of being waited for in
    // full.
    const client = await this.#attempt?.catch(() => undefined);
    await client?.close();
  }

  async #connect() {
    const { signal } = this.#lifetime;
    const { Client } = await loadClientKit();
    const { socket, record } = await connectMcpBridge({ ...this.options, signal });
    const client = new Client({ name: "tolmira-connector", version: this.options.version });
    // Set before the handshake, so that `#forget` recognises this client if it closes halfway.
    this.#held = { client, record };
    client.onclose = () => this.#forget(client);
    try {
      await client.connect(new SocketTransport(socket, MAX_ANSWER_BYTES), {
        signal,
        timeout: INITIALIZATION_LIMIT_MS,
      });
      return client;
    } catch (error) {
      // The socket is destroyed even when closing the client fails.
      await this.#drop(client).finally(() => socket.destroy());
      throw error;
    }
  }

  /**
   * A restarted application writes another `instanceId`, and a leftover record fails `isRunning`.
   */
  #stillHolds({ instanceId, socketPath }: McpRuntimeRecord) {
    const now = readRuntime(this.options.directory);
    return now?.instanceId === instanceId && now.socketPath === socketPath && isRunning(now);
  }

  #drop(client: Client) {
    this.#forget(client);
    return client.close();
  }

  #forget(client: Client) {
    // A late `onclose` of a replaced client must not clear its successor.
    if (this.#held?.client === client) this.#held = this.#attempt = undefined;
  }
}
