import { readdirSync, renameSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { removableDrive } from "../main/storage/testing/removable-drive";
import { readTree, writeTree } from "../main/storage/testing/trees";
import type { SettingsView } from "../shared/settings";
import type { Application } from "./rig/application";
import { finishedSample, makeSample, type RequestedSample, requestSample } from "./rig/generations";
import { install, launch } from "./rig/launch";
import { visit } from "./rig/pages";
import { scriptSidecar } from "./rig/sidecar-script";

/** Presses a button of the library's card in Settings, and answers what the page says afterwards. */
async function changeLibrary(
  app: Application,
  button: string,
  answerHost?: () => Promise<unknown>,
) {
  await libraryCard(app).getByRole("button", { name: button }).click();
  await answerHost?.();
  const dialog = app.mainWindow.getByRole("dialog");
  const done = dialog.getByRole("button", { name: "Done" });
  await done.waitFor();
  const outcome = await dialog.innerText();
  await done.click();
  await dialog.waitFor({ state: "detached" });
  return outcome;
}

function moveLibrary(app: Application, folder: string) {
  return changeLibrary(app, "Change location", () => app.pickPath(folder));
}

function libraryCard({ mainWindow }: Application) {
  return mainWindow.getByRole("region", { name: "Library", exact: true });
}

async function audioStatus({ api }: Application, { audioPath }: RequestedSample) {
  const response = await api.fetch(audioPath);
  await response.arrayBuffer();
  return response.status;
}

function countWaveFiles(root: string) {
  const paths = readdirSync(root, { recursive: true, encoding: "utf8" });
  return paths.filter((path) => path.endsWith(".wav")).length;
}

it("moves the library to another drive and back, and goes on working there", async () => {
  const drive = removableDrive();
  const app = await launch();
  await visit(app, "/settings");
  const defaultRoot = join(app.home, "Tolmira", "Library");

  scriptSidecar(app, { jobs: [{ stall: true }] });
  const first = await requestSample(app);
  expect(await moveLibrary(app, drive.base)).toContain("Wait for generation jobs to finish");
  scriptSidecar(app, {});
  await finishedSample(app, first);

  const phases = new Set<string>();
  await app.mainWindow.exposeFunction("notePhase", (phase: string) => phases.add(phase));
  await app.mainWindow.evaluate(
    "void electronAPI.onLibraryStorageProgress(p => notePhase(p.phase))",
  );
  expect(await moveLibrary(app, drive.base)).toContain(
    "The previous copy remains at ~/Tolmira/Library.",
  );
  expect([...phases]).toContain("copying");

  expect(await changeLibrary(app, "Reset to Default")).toContain("Library location updated");
  expect(await moveLibrary(app, drive.base)).toContain("Library location updated");
  const second = await makeSample(app);
  expect([countWaveFiles(defaultRoot), countWaveFiles(drive.libraryRoot)]).toEqual([1, 2]);

  await app.kill();
  await app.start();
  await visit(app, "/settings");
  expect([await audioStatus(app, first), await audioStatus(app, second)]).toEqual([200, 200]);
  expect(await changeLibrary(app, "Reset to Default")).toContain(
    "~/Tolmira/Library still holds the copy that an earlier move left there.",
  );
});

it("opens without the library's drive, heals when it returns, and can leave it", async () => {
  const drive = removableDrive();
  const app = await launch();
  await visit(app, "/settings");
  await moveLibrary(app, drive.base);
  const sample = await makeSample(app);
  scriptSidecar(app, { jobs: [{ stall: true }] });
  await requestSample(app);
  const waiting = await requestSample(app);
  await app.kill();
  scriptSidecar(app, {});

  drive.unplug();
  await app.start();
  await visit(app, "/settings");
  await libraryCard(app).getByText("Tolmira can’t reach this location").waitFor();
  await expect(requestSample(app)).rejects.toThrow(/503.*storage_unavailable/);
  const [, , , sampleProjectId, , variationId] = sample.audioPath.split("/");
  await expect(
    app.api.post("/api/songs/audio-inputs/from-sample", { sampleProjectId, variationId }),
  ).rejects.toThrow(/503.*storage_unavailable/);
  const cardNote = (await visit(app, "/samples")).getByText("The library’s drive isn’t connected.");
  await cardNote.waitFor();

  drive.plugIn();
  await cardNote.waitFor({ state: "detached" });
  await finishedSample(app, waiting);
  expect(await audioStatus(app, sample)).toBe(200);

  drive.unplug();
  await visit(app, "/settings");
  const outcome = await changeLibrary(app, "Use Default Folder", async () => {
    expect(await app.answerBox("Use Default Folder")).toContain("stays there");
  });
  expect(outcome).toContain("Library location updated");
  expect(await app.api.get("/api/system/disk-space")).toMatchObject({
    libraryPath: "~/Tolmira/Library",
  });

  drive.plugIn();
  expect(await moveLibrary(app, drive.base)).toContain("Library location updated");
  expect(await audioStatus(app, sample)).toBe(200);
  await makeSample(app);
});

it("opens while the drive behind a linked default folder is away, and heals", async () => {
  const drive = removableDrive();
  const app = await install();
  renameSync(join(app.home, "Tolmira"), join(drive.base, "Tolmira"));
  symlinkSync(join(drive.base, "Tolmira"), join(app.home, "Tolmira"));

  drive.unplug();
  await app.start();
  await visit(app, "/settings");
  await libraryCard(app).getByText("Tolmira can’t reach this location").waitFor();
  await expect(requestSample(app)).rejects.toThrow(/503.*storage_unavailable/);
  const createProject = () => app.api.post("/api/projects", { name: "Film" });
  await expect(createProject()).rejects.toThrow(/503.*storage_unavailable/);

  drive.plugIn();
  await makeSample(app);
  expect(countWaveFiles(drive.libraryRoot)).toBe(1);
  await createProject();
  expect(readdirSync(join(drive.base, "Tolmira", "Projects"))).toHaveLength(1);
});

it("finishes a move before it quits", async () => {
  const drive = removableDrive();
  const app = await launch();
  const files = Object.fromEntries(Array.from({ length: 500 }, (_, n) => [`many/${n}`, `${n}`]));
  writeTree(join(app.home, "Tolmira", "Library"), files);

  const hasBegun = app.mainWindow.evaluate(`new Promise((begun) => {
    electronAPI.onLibraryStorageProgress(begun);
    electronAPI.selectLibraryStorageLocation();
  })`);
  await app.pickPath(drive.base);
  await hasBegun;
  expect(await app.quit()).toBe(0);

  await app.start();
  const { libraryStorage } = await app.api.get<SettingsView>("/api/settings");
  expect(libraryStorage.activeLocation).toBe(drive.libraryRoot);
  expect(readTree(drive.libraryRoot)).toEqual(files);
});
