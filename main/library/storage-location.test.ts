import { mkdirSync, readdirSync, symlinkSync } from "node:fs";
import { dirname, join } from "node:path";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { temporaryFolder } from "../../tests/setup/temporary-folder";
import { useTestDatabase } from "../db/testing/test-database";
import {
  releaseFiniteInferenceAdmission,
  releaseLiveInference,
  reserveFiniteInferenceAdmission,
  reserveLiveInference,
} from "../inference/inference-lease";
import { proveStorageContent } from "../storage/relocation/content-proof";
import { storageInventoryDigest } from "../storage/relocation/storage-inventory";
import { getSetting, setSettings } from "../storage/settings";
import { privateDataHome } from "../storage/testing/private-data-home";
import { removableDrive } from "../storage/testing/removable-drive";
import { readTree, writeTree } from "../storage/testing/trees";
import {
  libraryStorageLocation,
  reconcileLibraryStorageRelocation,
} from "../upkeep/library-location";
import { isLibraryAvailable, LOOK_AGAIN_MS, onLibraryAvailable } from "./library-availability";
import { beginLibraryWrite, endLibraryWrite } from "./relocation-guard";
import { activeLibraryRootAbs, safePathInsideLibrary } from "./storage-root";
import { insertJobRow } from "./testing/job-rows";

const FILES = { "generations/a.wav": "audio" };
const JOBS_ARE_ACTIVE =
  "Wait for generation jobs to finish or cancel them before changing the library location.";

useTestDatabase();

/** A library that was moved to a drive, with one job made before the move and one after it. */
async function libraryOnDrive() {
  const { libraryRoot: defaultRoot } = await privateDataHome();
  const drive = removableDrive();
  const job = await insertJobRow({
    outputPath: join(writeTree(defaultRoot, FILES), "generations/a.wav"),
  });
  await libraryStorageLocation.select(drive.base);
  await insertJobRow({ outputPath: join(writeTree(drive.libraryRoot, { "b.wav": "" }), "b.wav") });
  return { defaultRoot, drive, job };
}

it("takes the jobs' paths along, and touches no other row", async () => {
  const { libraryRoot } = await privateDataHome();
  const drive = removableDrive();
  const updatedAt = new Date(0);
  const inside = await insertJobRow({
    outputPath: join(writeTree(libraryRoot, FILES), "generations/a.wav"),
    tempOutputPath: join(libraryRoot, 'it\'s "odd".partial'),
    updatedAt,
  });
  const outside = await insertJobRow({ outputPath: `${libraryRoot}Old/a.wav`, updatedAt });

  expect(await libraryStorageLocation.select(drive.base)).toMatchObject({
    cleanupWarning: expect.stringContaining("The previous copy remains at ~/Tolmira/Library."),
  });
  expect(activeLibraryRootAbs()).toBe(drive.libraryRoot);
  expect(await inside()).toMatchObject({
    outputPath: join(drive.libraryRoot, "generations/a.wav"),
    tempOutputPath: join(drive.libraryRoot, 'it\'s "odd".partial'),
    updatedAt: expect.toSatisfy((time) => time > updatedAt),
  });
  expect(await outside()).toMatchObject({ outputPath: `${libraryRoot}Old/a.wav`, updatedAt });
});

it("makes no new library on the empty mount point of the drive that it was just moved to", async () => {
  const { drive } = await libraryOnDrive();
  drive.unplug();
  mkdirSync(drive.base);
  expect(activeLibraryRootAbs).toThrow("Reconnect the drive");
  expect(readdirSync(drive.base)).toEqual([]);
});

it("moves between folders that lie behind links", async () => {
  const { home } = await privateDataHome();
  const { base } = removableDrive();
  const linkedHome = writeTree(join(temporaryFolder(), "Audio"), { "Library/a.wav": "audio" });
  symlinkSync(linkedHome, join(home, "Tolmira"));
  symlinkSync(writeTree(join(base, "Deep", "Down"), {}), join(base, "Tolmira"));

  await libraryStorageLocation.select(base);
  expect(activeLibraryRootAbs()).toBe(join(base, "Deep/Down/Library"));
  await libraryStorageLocation.reset();
  expect(activeLibraryRootAbs()).toBe(join(linkedHome, "Library"));
});

describe("while the drive behind a linked default folder is away", () => {
  async function linkedDefault(link: string) {
    const { home } = await privateDataHome();
    const drive = removableDrive();
    writeTree(drive.libraryRoot, FILES);
    writeTree(dirname(join(home, link)), {});
    symlinkSync(join(drive.base, link), join(home, link));
    return drive;
  }

  it.each(["Tolmira", "Tolmira/Library"])("a library behind ~/%s waits for it", async (link) => {
    const drive = await linkedDefault(link);
    drive.unplug();

    expect(() => safePathInsideLibrary("a.wav")).toThrow(
      expect.objectContaining({ code: "storage_unavailable" }),
    );
    expect(await libraryStorageLocation.settingsView()).toMatchObject({
      activeLocation: "~/Tolmira/Library",
      activeLocationAvailable: false,
    });
    drive.plugIn();
    expect(activeLibraryRootAbs()).toBe(drive.libraryRoot);
  });

  it("a library that lies elsewhere can be used and moved, but not reset", async () => {
    const drive = await linkedDefault("Tolmira");
    await libraryStorageLocation.select(removableDrive().base);
    drive.unplug();

    expect(await libraryStorageLocation.settingsView()).toMatchObject({
      activeLocationAvailable: true,
    });
    expect(await libraryStorageLocation.select(removableDrive().base)).toMatchObject({
      moved: true,
    });
    await expect(libraryStorageLocation.reset()).rejects.toThrow(
      "Tolmira cannot reach the library location in ~/Tolmira. Reconnect the drive that it leads to.",
    );
  });

  it("an interrupted move away from it is finished", async () => {
    const [drive, destination] = [await linkedDefault("Tolmira"), removableDrive()];
    await recordInterruptedMove(drive, destination);
    drive.unplug();

    await reconcileLibraryStorageRelocation();
    expect(activeLibraryRootAbs()).toBe(destination.libraryRoot);
  });
});

it("refuses to move while it is in use, or into the models' folder", async () => {
  const { home } = await privateDataHome();
  const { base } = removableDrive();
  const refusal = (folder = base) => expect(libraryStorageLocation.select(folder)).rejects;

  await refusal(writeTree(join(home, "Tolmira/Models/inside"), {})).toThrow(
    "Choose a library location outside the model storage folder.",
  );

  beginLibraryWrite();
  await refusal().toThrow(
    "Wait for the library file operation to finish before changing the library location.",
  );
  endLibraryWrite();

  reserveLiveInference();
  await refusal().toThrow("Stop the live instrument before changing the library location.");
  releaseLiveInference();

  reserveFiniteInferenceAdmission();
  await refusal().toThrow(JOBS_ARE_ACTIVE);
  releaseFiniteInferenceAdmission();

  await insertJobRow({ status: "queued" });
  await refusal().toThrow(JOBS_ARE_ACTIVE);
});

it("leaves a missing drive although jobs wait for it, and tells them at once", async () => {
  const { defaultRoot, drive, job } = await libraryOnDrive();
  await insertJobRow({ status: "queued" });
  drive.unplug();
  const available = vi.fn();
  onTestFinished(onLibraryAvailable(available));

  expect(await libraryStorageLocation.reset()).toMatchObject({ status: "deferred" });
  expect(await libraryStorageLocation.useDefaultFolder()).toMatchObject({ status: "updated" });
  expect(activeLibraryRootAbs()).toBe(defaultRoot);
  expect((await job())?.outputPath).toBe(join(drive.libraryRoot, "generations/a.wav"));
  expect(available).toHaveBeenCalledOnce();
});

it("finds the way back to a drive that was left, until new audio has been made", async () => {
  const { defaultRoot, drive } = await libraryOnDrive();
  async function leaveTheDrive() {
    drive.unplug();
    await libraryStorageLocation.useDefaultFolder();
    drive.plugIn();
  }

  await leaveTheDrive();
  expect(await libraryStorageLocation.select(drive.base)).toMatchObject({ moved: false });
  expect(readTree(activeLibraryRootAbs())).toEqual({ ...FILES, "b.wav": "" });

  await leaveTheDrive();
  await insertJobRow({ outputPath: join(writeTree(defaultRoot, { "c.wav": "" }), "c.wav") });
  await expect(libraryStorageLocation.select(drive.base)).rejects.toThrow(
    "That location contains different library files.",
  );
});

type Drive = ReturnType<typeof removableDrive>;

/** As a process leaves it that died after the rewrite of the paths. Answers the library's job. */
async function recordInterruptedMove(source: Drive, destination: Drive) {
  const sourceRoot = writeTree(source.libraryRoot, FILES);
  const destinationRoot = writeTree(destination.libraryRoot, FILES);
  const { inventory } = await proveStorageContent(destinationRoot, "library");
  setSettings({
    storageRelocationJournal: {
      noun: "library",
      base: destination.base,
      sourceRoot,
      destinationRoot,
      inventoryDigest: storageInventoryDigest(inventory),
    },
  });
  return insertJobRow({ outputPath: join(destinationRoot, "generations/a.wav") });
}

async function interruptedMoveWithoutDrives() {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  const { libraryRoot: defaultRoot } = await privateDataHome();
  const [source, destination] = [removableDrive(), removableDrive()];
  setSettings({ activeLibraryStorageLocation: source.base });
  const job = await recordInterruptedMove(source, destination);
  source.unplug();
  destination.unplug();
  await reconcileLibraryStorageRelocation();
  return { defaultRoot, source, destination, job };
}

it.each(["source", "destination"] as const)(
  "settles an interrupted move when its %s comes back, before anybody may use it",
  async (returning) => {
    const { [returning]: drive, job } = await interruptedMoveWithoutDrives();
    drive.plugIn();
    expect(isLibraryAvailable()).toBe(false);

    vi.advanceTimersByTime(LOOK_AGAIN_MS);
    await libraryStorageLocation.waitForRelocation();
    expect(activeLibraryRootAbs()).toBe(drive.libraryRoot);
    expect((await job())?.outputPath).toBe(join(drive.libraryRoot, "generations/a.wav"));
    expect(getSetting("storageRelocationJournal")).toBeNull();
  },
);

it("gives up an interrupted move whose drives stay away, when the user asks for it", async () => {
  const { defaultRoot } = await interruptedMoveWithoutDrives();

  await libraryStorageLocation.useDefaultFolder();
  expect(activeLibraryRootAbs()).toBe(defaultRoot);
  expect(getSetting("storageRelocationJournal")).toBeNull();
  expect(vi.getTimerCount()).toBe(0);
});
