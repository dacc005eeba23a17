import { Router } from "express";
import { expect, it, vi } from "vitest";
import { hasDatabaseHandle } from "./db/database";
import { useTestDatabase } from "./db/testing/test-database";
import { loggedErrors } from "./frame/testing/logged-errors";
import { running } from "./running-services";
import { shutdownApplication } from "./shutdown";

useTestDatabase();

it("isn't held up by an MCP runtime that fails to close", async () => {
  const log = loggedErrors();
  running.mcpRuntime = {
    settingsRouter: Router(),
    initialize: vi.fn(),
    quiesce: vi.fn(),
    close: () => Promise.reject(new Error("Socket busy")),
  };
  await shutdownApplication();
  expect(hasDatabaseHandle()).toBe(false);
  expect(log).toEqual([expect.stringContaining("Closing the MCP runtime Error: Socket busy")]);
});
