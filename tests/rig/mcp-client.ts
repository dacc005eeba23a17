/*
 * Connects a test to the application's MCP server over standard input and output, as an outside
 * client would. enableMcp switches the server on and takes its command from the settings;
 * connectMcpClient starts that command through either of two client libraries and answers the same
 * few calls for both. Each connection runs its own process, so the caller has to close it.
 */
import { Client } from "@modelcontextprotocol/client";
import { StdioClientTransport } from "@modelcontextprotocol/client/stdio";
import { Client as OlderClient } from "@modelcontextprotocol/sdk/client/index.js";
import { StdioClientTransport as OlderTransport } from "@modelcontextprotocol/sdk/client/stdio.js";
import { answerOf } from "../../main/mcp/testing/calls";
import type { McpSettingsView } from "../../shared/mcp-settings";
import type { Application } from "./application";

export type McpClient = Awaited<ReturnType<typeof connectMcpClient>>;
/**
 * One entry of mcpServers, in the shape that both transports accept as it is.
 */
type PastedServer = { command: string; args: string[]; env: Record<string, string> };

/** Switches MCP on, and answers the server as a user would paste it, with the little that a client adds. */
export async function enableMcp(
  app: Application,
  { allowCloud = false } = {},
): Promise<PastedServer> {
  await app.api.request("PATCH", "/api/settings/mcp", {
    enabled: true,
    allowCloud,
  });
  const { configurations } = await app.api.get<McpSettingsView>("/api/settings/mcp");
  const server: PastedServer = JSON.parse(configurations.claude).mcpServers.tolmira;
  // The useless PATH makes a command fail if it depends on finding programs by name. HOME leads
  // the helper to this test's application.
  return { ...server, env: { ...server.env, HOME: app.home, PATH: "/nowhere" } };
}

/** A client of the kit's present generation, or of the one before it, with its own helper. */
export async function connectMcpClient(
  server: PastedServer,
  generation: "present" | "older" = "present",
) {
  // Already connected when it arrives, so a server that can't start rejects here and not at the
  // first call.
  const client = generation === "present" ? await presentClient(server) : await olderClient(server);
  return {
    listTools: async () => (await client.listTools()).tools,
    call: async (call: { name: string; arguments?: Record<string, unknown> }) =>
      answerOf(await client.callTool(call)),
    close: () => client.close(),
  };
}

const IDENTITY = { name: "test", version: "1.0.0" };

async function presentClient(server: PastedServer) {
  const client = new Client(IDENTITY, { versionNegotiation: { mode: "auto" } });
  await client.connect(new StdioClientTransport(server));
  return client;
}

async function olderClient(server: PastedServer) {
  const client = new OlderClient(IDENTITY);
  await client.connect(new OlderTransport(server));
  return client;
}
