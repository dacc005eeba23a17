import { existsSync, mkdirSync, symlinkSync } from "node:fs";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { buildSync } from "esbuild";
import { onTestFinished } from "vitest";
import type { LiveHelperScript } from "../../../../platform/live-helper/script";
import { writeLauncher } from "../../../../scripts/build/launchers.mjs";
import { scriptLiveHelper } from "../../../../tests/rig/live-helper-script";
import { LiveHelperRuntime } from "../helper-process";

type Options = NonNullable<ConstructorParameters<typeof LiveHelperRuntime>[0]>;

/** Scripts the stand-in, and answers its launcher. What that launches ends with the test. */
export function realHelper(script: LiveHelperScript = {}, timing: Options["timing"] = {}) {
  scriptLiveHelper({ home: homedir() }, script);
  const launched: LiveHelperRuntime[] = [];
  onTestFinished(async () => {
    scriptLiveHelper({ home: homedir() });
    for (const helper of launched) await helper.terminate();
  });
  // The default is evaluated at each call, so nothing is built when a test passes its own program.
  return (program = builtProgram()) => {
    // The caller's timing is spread last and can override the 20 ms pause.
    const helper = new LiveHelperRuntime({ program, timing: { handshakePauseMs: 20, ...timing } });
    launched.push(helper);
    return helper;
  };
}

function builtProgram() {
  const cwd = join(homedir(), "live-helper");
  const command = join(cwd, "launcher");
  // The launcher is written last, so once it exists the bundle beside it does too, and later calls
  // reuse both.
  if (!existsSync(command)) {
    mkdirSync(cwd);
    // The bundle leaves packages external, so Node has to find them from this folder.
    symlinkSync(resolve("node_modules"), join(cwd, "node_modules"));
    const outfile = join(cwd, "helper.mjs");
    const entryPoints = ["platform/live-helper/main.ts"];
    buildSync({
      entryPoints,
      outfile,
      bundle: true,
      platform: "node",
      format: "esm",
      packages: "external",
    });
    writeLauncher(command, outfile);
  }
  return { command, cwd };
}
