import { mkdirSync, readdirSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, it, onTestFinished } from "vitest";
import { activeLibraryRootAbs } from "../library/storage-root";
import { ModelInstaller } from "../models/downloads/download-manager";
import {
  isModelStorageRelocationActive,
  releaseModelMutation,
  reserveModelMutation,
} from "../models/mutation-guard";
import { ModelStorageHardLinksRequiredError } from "../models/store/hard-link-probe";
import { isModelInstalled, modelRevisionRootAbs } from "../models/store/store";
import { removeModelInstall } from "../models/store/store-cleanup";
import { FakeModelUsers, systemInfo } from "../models/testing/builders";
import { installModels } from "../models/testing/installed-models";
import { lockedArtifact, MUSIC, QWEN, SFX } from "../models/testing/store-contents";
import { startTestHub } from "../models/testing/test-hub";
import { privateDataHome } from "../storage/testing/private-data-home";
import { removableDrive } from "../storage/testing/removable-drive";
import { createModelStorageLocation } from "./model-location";

let home: string;
let users: FakeModelUsers;
let installer: ModelInstaller;
let location: ReturnType<typeof createModelStorageLocation>;

beforeEach(async () => {
  ({ home } = await privateDataHome());
  installModels(MUSIC, SFX);
  users = new FakeModelUsers();
  installer = new ModelInstaller({ readSystem: systemInfo });
  location = createModelStorageLocation({ installer, users });
});

it("moves the store with its hard links, and adopts the old copy on the way back", async () => {
  const { base } = removableDrive();
  expect(await location.select(base)).toMatchObject({
    moved: true,
    cleanupWarning: expect.stringContaining(`Models are set to use ${base}/Tolmira/Models.`),
  });
  const shared = join(modelRevisionRootAbs(SFX), lockedArtifact(SFX, "t5gemma").path);
  expect([shared.startsWith(base), statSync(shared).nlink]).toEqual([true, 3]);

  await location.reset();
  expect(modelRevisionRootAbs(SFX).startsWith(home)).toBe(true);
  expect(users.sidecarStops).toBe(2);
});

it.each<[string, () => unknown]>([
  [
    "Wait for model downloads to finish or cancel them before changing model storage.",
    async () => {
      (await startTestHub()).fault = { silent: true };
      await installer.startDownload(QWEN);
      onTestFinished(() => installer.shutdown());
    },
  ],
  [
    "Stop the live instrument before changing model storage.",
    () => Object.assign(users, { live: true }),
  ],
  [
    "Wait for generation jobs to finish or cancel them before changing model storage.",
    () => Object.assign(users, { jobsWait: true }),
  ],
  [
    "Another model storage operation is already in progress.",
    () => {
      reserveModelMutation(MUSIC, true);
      onTestFinished(() => releaseModelMutation(MUSIC, true));
    },
  ],
])("says: %s", async (message, occupy) => {
  await occupy();
  await expect(location.select(removableDrive().base)).rejects.toMatchObject({
    message,
    code: "busy",
  });
  expect([isModelStorageRelocationActive(), users.sidecarStops]).toEqual([false, 0]);
});

it("refuses a drive without hard links, and the library, before it stops or copies anything", async () => {
  await expect(location.select(activeLibraryRootAbs())).rejects.toThrow(
    "Choose a model location outside the library storage folder.",
  );
  const { base } = removableDrive();
  const assertHardLinks = () => {
    throw new ModelStorageHardLinksRequiredError();
  };
  await expect(
    createModelStorageLocation({ users, assertHardLinks }).select(base),
  ).rejects.toMatchObject({
    code: "validation",
    message: expect.stringContaining("hard links"),
  });
  expect([readdirSync(join(base, "Tolmira", "Models")), users.sidecarStops]).toEqual([[], 0]);
});

it("makes no new store on the empty mount point of the drive that it was just moved to", async () => {
  const drive = removableDrive();
  await location.select(drive.base);
  drive.unplug();
  mkdirSync(drive.base);
  expect(await location.settingsView()).toMatchObject({ activeLocationAvailable: false });
  expect(readdirSync(drive.base)).toEqual([]);
});

it("can leave a drive that is away although jobs wait, and return to it", async () => {
  const drive = removableDrive();
  await location.select(drive.base);
  rmSync(join(home, "Tolmira", "Models"), { recursive: true });
  drive.unplug();
  users.jobsWait = true;
  expect(await location.reset()).toMatchObject({ status: "deferred", reason: "unavailable" });
  expect(await location.settingsView()).toMatchObject({
    pendingDefaultMove: true,
    activeLocationAvailable: false,
  });
  await location.useDefaultFolder();
  expect(isModelInstalled(MUSIC)).toBe(false);

  drive.plugIn();
  users.jobsWait = false;
  installModels(QWEN);
  await expect(location.select(drive.base)).rejects.toThrow("contains different model files");
  removeModelInstall(QWEN);
  await location.select(drive.base);
  expect(isModelInstalled(MUSIC)).toBe(true);
});
