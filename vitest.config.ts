import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    silent: "passed-only",
    projects: [
      {
        test: {
          name: "host",
          include: ["{bridges,main,platform,scripts,shared}/**/*.test.ts"],
          setupFiles: ["tests/setup/host.ts"],
          testTimeout: 60_000,
          hookTimeout: 120_000,
        },
      },
      {
        test: {
          name: "pages",
          include: ["renderer/**/*.test.{ts,tsx}"],
          environment: "happy-dom",
          alias: { "virtual:notice-texts": "/renderer/secondary/licenses/testing/notice-texts.ts" },
          setupFiles: ["tests/setup/pages.ts"],
          testTimeout: 30_000,
        },
      },
      {
        test: {
          name: "e2e",
          include: ["tests/**/*.e2e.ts"],
          globalSetup: ["tests/setup/e2e.ts"],
          testTimeout: 180_000,
          hookTimeout: 180_000,
          expect: { poll: { timeout: 30_000, interval: 100 } },
        },
      },
    ],
  },
});
