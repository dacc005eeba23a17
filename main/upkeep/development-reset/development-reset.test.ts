import { existsSync, mkdirSync, renameSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, it } from "vitest";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { resetDevelopmentState } from "./development-reset";
import { developmentPaths, sampleSoundFxResetPaths } from "./reset-paths";

/** A home whose library lies on a drive, beside a file that is none of ours. */
function usedHome() {
  const [paths, drive] = [developmentPaths(temporaryFolder(), "darwin"), temporaryFolder()];
  const files = {
    database: join(paths.database, "old"),
    lock: join(paths.userData, "lock"),
    log: join(paths.userData, "logs/main.log"),
    model: join(paths.tolmira, "Models/weights"),
    sample: join(drive, "Tolmira/Library/generations/samples/take.wav"),
    neighbour: join(drive, "Tolmira/notes.txt"),
  };
  for (const file of Object.values(files)) {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, "");
  }
  const settings = (value: unknown) =>
    writeFileSync(
      join(paths.userData, "tolmira-settings.json"),
      typeof value === "string" ? value : JSON.stringify(value),
    );
  settings({ activeLibraryStorageLocation: drive });
  const left = () =>
    Object.entries(files).flatMap(([name, file]) => (existsSync(file) ? [name] : []));
  return { paths, drive, settings, left };
}

function replaceByLink(folder: string) {
  renameSync(folder, `${folder}-real`);
  symlinkSync(`${folder}-real`, folder);
}

it.each([
  ["full", ["lock", "neighbour"]],
  ["database", ["lock", "log", "model", "sample", "neighbour"]],
])("%s leaves %j, and a new database", async (scope, expected) => {
  const { paths, left } = usedHome();
  await resetDevelopmentState(scope, paths, { lockFile: "lock" });
  expect([left(), existsSync(join(paths.database, "PG_VERSION"))]).toEqual([expected, true]);
});

it.each<[string, string, (home: ReturnType<typeof usedHome>) => void]>([
  ["database", "symbolic link", ({ paths }) => replaceByLink(paths.tolmira)],
  [
    "database",
    "traverses a symbolic link",
    ({ paths }) => replaceByLink(join(paths.home, "Library")),
  ],
  [
    "database",
    "unexpected database path",
    ({ paths, drive }) => Object.assign(paths, { database: drive }),
  ],
  [
    "full",
    "traverses a symbolic link",
    ({ drive }) => replaceByLink(join(drive, "Tolmira/Library")),
  ],
  ["full", "relocation is in flight", ({ settings }) => settings({ storageRelocationJournal: {} })],
  [
    "full",
    "invalid configured model",
    ({ settings }) => settings({ activeModelStorageLocation: "drive" }),
  ],
  [
    "full",
    "unsafe configured model",
    ({ settings }) => settings({ activeModelStorageLocation: "/" }),
  ],
  ["full", "unreadable Tolmira settings", ({ settings }) => settings("{")],
  ["sample-sfx", "invalid Tolmira settings", ({ settings }) => settings([])],
  [
    "sample-sfx",
    "active library location is unavailable",
    ({ settings, drive }) => settings({ activeLibraryStorageLocation: `${drive}-away` }),
  ],
  [
    "sample-sfx",
    "traverses a symbolic link",
    ({ drive }) => replaceByLink(join(drive, "Tolmira/Library/generations")),
  ],
  ["sample-sfx", "changed during reset", ({ settings }) => settings({})],
])("%s stops before its first deletion: %s", async (scope, refusal, tamper) => {
  const home = usedHome();
  const shownTargets = sampleSoundFxResetPaths(home.paths);
  tamper(home);
  await expect(resetDevelopmentState(scope, home.paths, { shownTargets })).rejects.toThrow(refusal);
  expect(home.left()).toHaveLength(6);
});

it("knows only a Mac's folders, and no home at the root", () => {
  expect(() => developmentPaths("/home/mira", "linux")).toThrow("require macOS");
  expect(() => developmentPaths("/", "darwin")).toThrow("filesystem root");
});
