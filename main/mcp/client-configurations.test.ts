import { tmpdir } from "node:os";
import { expect, it } from "vitest";
import { mcpConfigurations } from "./client-configurations";

it("describes the same server to every client, with odd paths escaped", () => {
  const [command, args] = ['/My "Apps"\\Tolmira', ["/app", "--mcp-stdio"]];
  const { claude, codex, generic } = mcpConfigurations(command, args);
  const server = { command, args, env: { ELECTRON_RUN_AS_NODE: "", TMPDIR: tmpdir() } };

  expect(JSON.parse(generic)).toEqual(server);
  expect(JSON.parse(claude)).toEqual({ mcpServers: { tolmira: server } });
  expect(codex).toBe(String.raw`[mcp_servers.tolmira]
command = "/My \"Apps\"\\Tolmira"
args = ["/app","--mcp-stdio"]
startup_timeout_sec = 60
tool_timeout_sec = 60

[mcp_servers.tolmira.env]
ELECTRON_RUN_AS_NODE = ""
TMPDIR = "${tmpdir()}"
`);
});
