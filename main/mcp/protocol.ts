import type { Socket } from "node:net";
import {
  type CallToolResult,
  ProtocolError,
  ProtocolErrorCode,
  Server,
  type Transport,
} from "@modelcontextprotocol/server";
import { StdioServerTransport, serveStdio } from "@modelcontextprotocol/server/stdio";
import type { ToolName } from "./catalog";
import { LISTED_TOOLS, MCP_INSTRUCTIONS } from "./catalog-listing";

// What both servers have in common: the helper's towards the AI client, the application's towards the helper.

export const MAX_REQUEST_BYTES = 1 << 20;
/** A result travels twice, as text and as data. The clients of the kit stop at 10 MiB. */
export const MAX_ANSWER_BYTES = 8 << 20;

type CallTool = (
  name: ToolName,
  input: Record<string, unknown> | undefined,
  signal: AbortSignal,
) => Promise<CallToolResult>;

/** Lists the catalog, and leaves every check of a call to `callTool`. */
export function createCatalogServer(version: string, callTool: CallTool) {
  const server = new Server(
    { name: "tolmira", version },
    { capabilities: { tools: {} }, instructions: MCP_INSTRUCTIONS },
  );
  server.setRequestHandler("tools/list", () => ({ tools: LISTED_TOOLS }));
  server.setRequestHandler("tools/call", ({ params: { name, arguments: input } }, { mcpReq }) => {
    if (!isToolName(name))
      throw new ProtocolError(ProtocolErrorCode.InvalidParams, `Tool ${name} not found`);
    return callTool(name, input, mcpReq.signal);
  });
  return server;
}

function isToolName(name: string): name is ToolName {
  return LISTED_TOOLS.some((tool) => tool.name === name);
}

export function serve(
  createServer: () => Server,
  transport: Transport,
  onerror: (error: Error) => void,
) {
  return serveStdio(createServer, { legacy: "serve", maxSubscriptions: 8, transport, onerror });
}

export function errorResult(text: string): CallToolResult {
  return { isError: true, content: [{ type: "text", text }] };
}

/** One message a line, as on the standard streams. */
export class SocketTransport extends StdioServerTransport {
  readonly #socket: Socket;

  constructor(socket: Socket, maxBufferSize: number) {
    super(socket, socket, { maxBufferSize });
    // A peer that dies can fail a write after the framing has stopped listening.
    this.#socket = socket.on("error", () => {});
  }

  override async close() {
    await super.close().finally(() => this.#socket.destroy());
  }
}
