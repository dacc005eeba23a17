import { existsSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { setSetting } from "../storage/settings";
import { privateDataHome } from "../storage/testing/private-data-home";
import { removableDrive } from "../storage/testing/removable-drive";
import { writeTree } from "../storage/testing/trees";
import { readLibraryRelocationJournal } from "./relocation-journal";

async function recordedMove(change: object = {}) {
  const { home, libraryRoot } = await privateDataHome();
  const drive = removableDrive();
  const journal = {
    noun: "library",
    base: drive.base,
    sourceRoot: libraryRoot,
    destinationRoot: drive.libraryRoot,
    inventoryDigest: "a".repeat(64),
    ...change,
  };
  setSetting("storageRelocationJournal", journal);
  return { home, drive, journal };
}

it("reads a current record without creating anything, also while its drive is away", async () => {
  const { home, drive, journal } = await recordedMove();
  expect(readLibraryRelocationJournal()).toEqual(journal);
  expect([existsSync(join(home, "Tolmira")), existsSync(drive.libraryRoot)]).toEqual([
    false,
    false,
  ]);

  drive.unplug();
  expect(readLibraryRelocationJournal()).toEqual(journal);
});

it.each([
  { noun: "model" },
  { inventoryDigest: "A".repeat(64) },
  { base: undefined },
  { base: "/" },
  { base: null },
  { sourceRoot: "/another/Tolmira/Library" },
  { destinationRoot: "Tolmira/Library" },
])("reads a record with %j as none", async (change) => {
  await recordedMove(change);
  expect(readLibraryRelocationJournal()).toBeNull();
});

it("fails when the recorded base has become a link", async () => {
  const { home, drive } = await recordedMove();
  drive.unplug();
  symlinkSync(writeTree(join(home, "elsewhere"), {}), drive.base);

  expect(readLibraryRelocationJournal).toThrow(
    "The library relocation record could not be verified. Resolve the storage condition and relaunch.",
  );
});
