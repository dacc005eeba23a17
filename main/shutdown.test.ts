/*
 * Checks that an error from closing the MCP runtime is logged and does not fail the shutdown.
 */
import { expect, it, vi } from "vitest";
import { hasDatabaseHandle } from "./db/database";
import { useTestDatabase } from "./db/testing/test-database";
import { loggedErrors } from "./frame/testing/logged-errors";
import { createMcpRuntime } from "./mcp/application-runtime";
import { SocketListener } from "./mcp/socket-listener";
import { running } from "./running-services";
import { shutdownApplication } from "./shutdown";

useTestDatabase();

it("isn't held up by an MCP runtime that fails to close", async () => {
  const log = loggedErrors();
  vi.spyOn(SocketListener.prototype, "close").mockImplementation(() => {
    throw new Error("Socket busy");
  });
  running.mcpRuntime = createMcpRuntime(async () => {});
  await shutdownApplication();
  // The database closes only if no service step has failed, so a handle that is gone shows that
  // the error went no further than the log.
  expect(hasDatabaseHandle()).toBe(false);
  expect(log).toEqual([expect.stringContaining("Closing the MCP runtime Error: Socket busy")]);
});
