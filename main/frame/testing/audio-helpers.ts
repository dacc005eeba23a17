import { mkdirSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname, join, resolve } from "node:path";
import { onTestFinished, vi } from "vitest";
import { quote } from "../../../scripts/build/launchers.mjs";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { type AUDIO_HELPERS, audioHelperPath } from "../audio-helpers";

const REPOSITORY = resolve(import.meta.dirname, "../../..");

/**
 * Lays a helper where the running test's host looks for it, and answers its path: the real one,
 * run from its sources, or else a shell script.
 */
export function installAudioHelper(helper: (typeof AUDIO_HELPERS)[number], script?: string) {
  if (!vi.isMockFunction(process.cwd)) {
    // An unpackaged run looks below its working folder, which all tests share.
    const cwd = vi.spyOn(process, "cwd").mockReturnValue(temporaryFolder());
    onTestFinished(() => cwd.mockRestore());
  }
  const loader = createRequire(import.meta.url).resolve("tsx");
  const entry = join(REPOSITORY, "platform", helper, "main.ts");
  const real = `exec ${quote(process.execPath)} --import ${quote(loader)} ${quote(entry)} "$@"`;
  const path = audioHelperPath(helper);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, `#!/bin/sh\n${script ?? real}\n`, { mode: 0o755 });
  return path;
}
