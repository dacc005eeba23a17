import { readdirSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { closeDatabase, initDatabase } from "../db/database";
import { launchChild } from "../frame/child-processes";
import { closeSettings, getSetting, initSettings } from "../storage/settings";
import { privateDataHome } from "../storage/testing/private-data-home";
import { removableDrive } from "../storage/testing/removable-drive";
import { readTree, writeTree } from "../storage/testing/trees";
import {
  libraryStorageLocation,
  reconcileLibraryStorageRelocation,
} from "../upkeep/library-location";
import { activeLibraryRootAbs } from "./storage-root";
import { insertJobRow } from "./testing/job-rows";

const FILES = { "generations/a.wav": "audio".repeat(500_000), "generations/b.wav": "more" };

const MOMENTS = [
  { moment: "midway copying", endsAt: "source" },
  { moment: "renamed", endsAt: "source" },
  { moment: "journal synced", endsAt: "destination" },
  { moment: "paths rewritten", endsAt: "destination" },
  { moment: "settings written", endsAt: "destination" },
];

// One test, because creating a database on disk takes seconds.
it("has one whole library after a kill at any moment of a move", { timeout: 420_000 }, async () => {
  const { userData, libraryRoot: sourceRoot } = await privateDataHome();
  await initDatabase();
  onTestFinished(closeDatabase);
  const job = await insertJobRow({
    outputPath: join(writeTree(sourceRoot, FILES), "generations/a.wav"),
  });

  for (const { moment, endsAt } of MOMENTS) {
    const drive = removableDrive();
    await closeDatabase();
    const { exited } = launchChild({
      name: "dying-move",
      command: process.execPath,
      args: ["--import", "tsx", "main/library/testing/dying-move.ts", userData, drive.base, moment],
    });
    expect(await exited, moment).toMatchObject({ signal: "SIGKILL" });

    closeSettings();
    await initSettings();
    await initDatabase();
    await reconcileLibraryStorageRelocation();

    const root = endsAt === "source" ? sourceRoot : drive.libraryRoot;
    expect(activeLibraryRootAbs(), moment).toBe(root);
    expect((await job())?.outputPath, moment).toBe(join(root, "generations/a.wav"));
    expect([readTree(root), readTree(sourceRoot)], moment).toEqual([FILES, FILES]);
    expect(getSetting("storageRelocationJournal"), moment).toBeNull();

    // What the kill has left behind doesn't stand in the way of a second attempt.
    await libraryStorageLocation.select(drive.base);
    expect(readdirSync(dirname(drive.libraryRoot)), moment).toEqual(["Library"]);
    await libraryStorageLocation.reset();
  }
});
