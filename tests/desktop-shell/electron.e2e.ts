import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { cpSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { build } from "esbuild";
import { beforeAll, expect, it, onTestFinished } from "vitest";
import { waveBytes } from "../../main/inference/testing/wave-bytes";
import { mcpExecutableForDesktop } from "../../main/mcp/executables";
import { writeLauncher } from "../../scripts/build/launchers.mjs";
import { DIST, ELECTRON_FOLDER } from "../../scripts/build/locations.mjs";
import { buildForElectron } from "../../scripts/build/steps.mjs";
import { launch } from "../rig/launch";
import { temporaryFolder } from "../setup/temporary-folder";

// The bundle finds it as it would find any package: in a `node_modules` above itself.
const standIn = join(DIST, "node_modules/electron");
const electron = join(DIST, "Electron.app/Contents/MacOS/Electron");

beforeAll(async () => {
  await buildForElectron();
  const entry = join(standIn, "index.mjs");
  await build({
    absWorkingDir: import.meta.dirname,
    entryPoints: ["electron-stand-in.ts"],
    outfile: entry,
    bundle: true,
    platform: "node",
    format: "esm",
  });
  writeFileSync(join(standIn, "package.json"), JSON.stringify({ main: "index.mjs" }));
  for (const executable of [electron, mcpExecutableForDesktop(electron)]) {
    const variables = { TOLMIRA_EXECUTABLE: executable, TOLMIRA_CHECKOUT: ELECTRON_FOLDER };
    writeLauncher(executable, entry, { ...variables, TOLMIRA_RESOURCES: ELECTRON_FOLDER });
  }
});

it("runs the build for Electron, and lets the system shut down", async () => {
  const app = await launch({ executable: electron });
  expect(await app.api.get("/api/health")).toEqual({ ok: true });
  await app.mainWindow.locator("h1").waitFor();
  app.process.signal("SIGUSR2");
  expect(await app.process.exited).toBe(0);
});

it("lets Electron get ready while its MCP helper serves a client", async () => {
  const env = { ...process.env, HOME: temporaryFolder() };
  const helper = spawn(mcpExecutableForDesktop(electron), ["--mcp-stdio"], { env });
  onTestFinished(() => void helper.kill());
  const [text] = await once(helper.stderr, "data");
  expect(String(text)).toBe("Electron is ready.\n");
  helper.stdin.end();
  expect(await once(helper, "exit")).toEqual([0, null]);
});

it("exports from where a maker puts it in an application", () => {
  const home = temporaryFolder();
  const folder = join(home, "Tolmira.app/Contents/Resources/app");
  for (const part of ["audio-export", "ffmpeg"]) {
    cpSync(join(ELECTRON_FOLDER, part), join(folder, part), { recursive: true });
  }
  const take = join(home, "take.wav");
  writeFileSync(take, waveBytes());
  const helper = join(folder, "audio-export/tolmira-audio-export");
  expect(spawnSync(helper, ["flac", take, join(home, "take.flac")])).toMatchObject({ status: 0 });
});
