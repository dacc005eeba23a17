import { defineConfig } from "vitest/config";

// A limit only ends a test that hangs. None is so short that a very busy machine could miss it.
const UNIT_LIMITS = {
  testTimeout: 120_000,
  hookTimeout: 120_000,
  expect: { poll: { timeout: 30_000 } },
};

// V8 would spend a second of each file on optimising a database engine that is about to be closed.
const execArgv = ["--wasm-tiering-budget=100000000"];

export default defineConfig({
  test: {
    silent: "passed-only",
    projects: [
      {
        test: {
          name: "host",
          include: ["{bridges,main,platform,scripts,shared}/**/*.test.ts"],
          setupFiles: ["tests/setup/host.ts"],
          execArgv,
          ...UNIT_LIMITS,
        },
      },
      {
        test: {
          name: "pages",
          include: ["renderer/**/*.test.{ts,tsx}"],
          environment: "happy-dom",
          alias: { "virtual:notice-texts": "/renderer/secondary/licenses/testing/notice-texts.ts" },
          setupFiles: ["tests/setup/pages.ts"],
          ...UNIT_LIMITS,
        },
      },
      {
        test: {
          name: "e2e",
          include: ["tests/**/*.e2e.ts"],
          globalSetup: ["tests/setup/e2e.ts"],
          execArgv,
          testTimeout: 420_000,
          hookTimeout: 180_000,
          expect: { poll: { timeout: 60_000, interval: 100 } },
        },
      },
    ],
  },
});
