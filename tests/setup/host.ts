import { mkdtempSync, realpathSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect } from "vitest";
import { runningChildNames } from "../../main/frame/child-processes";

// No test may find, let alone change, the library of the person who runs it.
const home = realpathSync.native(mkdtempSync(join(tmpdir(), "tolmira-home-")));
process.env.HOME = home;
process.env.XDG_CONFIG_HOME = join(home, ".config");

afterAll(() => {
  rmSync(home, { recursive: true, force: true });
  expect(runningChildNames(), "child processes left running").toEqual([]);
});
