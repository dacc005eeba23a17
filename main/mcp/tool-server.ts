import type { Socket } from "node:net";
import type { CallToolResult } from "@modelcontextprotocol/server";
import { trackApiOperation } from "../frame/api-activity";
import { reportDiagnosticError } from "../frame/diagnostics";
import { assertMcpEnabled, McpAccessError } from "../services/mcp-preferences";
import { MCP_TOOL_DEFINITIONS, type ToolName } from "./catalog";
import {
  createCatalogServer,
  errorResult,
  MAX_ANSWER_BYTES,
  MAX_REQUEST_BYTES,
  SocketTransport,
  serve,
} from "./protocol";
import { toolRefusal } from "./tool-errors";
import { type McpToolHost, TOOLS } from "./tools";

/** Room for what JSON-RPC wraps around a result, and for the start of the answer behind it. */
const ENVELOPE_BYTES = 128 << 10;

export function serveConnection(socket: Socket, host: McpToolHost) {
  serve(
    () => createTolmiraMcpServer(host),
    new SocketTransport(socket, MAX_REQUEST_BYTES),
    (error) => console.warn(`[mcp] ${error.message}`),
  );
}

/** Does the work of the tools for one connection. It keeps nothing from call to call. */
function createTolmiraMcpServer(host: McpToolHost) {
  return createCatalogServer(host.version, (name, input) =>
    trackApiOperation(() => runTool(name, input ?? {}, host))
      .then(successResult)
      .catch((error) => {
        const refusal = toolRefusal(error);
        if (refusal.code === "operation_failed") reportDiagnosticError(`MCP ${name} failed`, error);
        return errorResult(JSON.stringify(refusal));
      }),
  );
}

async function runTool(name: ToolName, input: unknown, host: McpToolHost) {
  if (host.canAcceptRequests?.() === false) {
    throw new McpAccessError(
      "mcp_stopping",
      "Tolmira is shutting down. Reconnect after it opens again.",
    );
  }
  await assertMcpEnabled();
  // The compiler can't see that schema and handler are those of one and the same tool.
  return TOOLS[name](MCP_TOOL_DEFINITIONS[name].input.parse(input) as never, host);
}

function successResult(value: object): CallToolResult {
  const text = JSON.stringify(value);
  const bytes = Buffer.byteLength(text) + Buffer.byteLength(JSON.stringify(text));
  // A longer line would cost the helper its connection, and every call on it.
  if (bytes > MAX_ANSWER_BYTES - ENVELOPE_BYTES)
    throw new Error(`An answer of ${bytes} bytes is too large`);
  return { content: [{ type: "text", text }], structuredContent: JSON.parse(text) };
}
