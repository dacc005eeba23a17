import { cpSync, existsSync, mkdtempSync, realpathSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect } from "vitest";
import { runningChildNames } from "../../main/frame/child-processes";
import { NO_SERVICES } from "../rig/host-process";

// No test may find, let alone change, the library of the person who runs it.
const home = realpathSync.native(mkdtempSync(join(tmpdir(), "tolmira-home-")));
process.env.HOME = home;
process.env.XDG_CONFIG_HOME = join(home, ".config");

// Nor may one reach a real service.
Object.assign(process.env, NO_SERVICES);

// What the build would ship, except that the model lock is always the stand-in's.
const resources = mkdtempSync(join(tmpdir(), "tolmira-resources-"));
if (existsSync("resources")) cpSync("resources", resources, { recursive: true });
cpSync("platform/model-hub/model-lock.json", join(resources, "model-lock.json"));
process.env.TOLMIRA_RESOURCES = resources;

// Or a small Mac would refuse the larger models.
process.env.TOLMIRA_MACHINE_PROFILE = "platform/machine/m5-max-64gb.json";

afterAll(() => {
  for (const folder of [home, resources]) rmSync(folder, { recursive: true, force: true });
  expect(runningChildNames(), "child processes left running").toEqual([]);
});
