import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it, vi } from "vitest";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { findBrowser } from "./find-browser.mjs";

it("passes over the script that stands for Ubuntu's snap", () => {
  const folder = temporaryFolder();
  vi.stubEnv("PATH", folder);
  vi.stubEnv("TOLMIRA_BROWSER", undefined);
  const script = join(folder, "chromium-browser");
  writeFileSync(script, '#!/bin/sh\nexec /snap/bin/chromium "$@"\n');
  expect(findBrowser()).not.toBe(script);
});
