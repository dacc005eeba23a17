import { createHook } from "node:async_hooks";
import { existsSync, fstatSync, renameSync, statSync, writeFileSync } from "node:fs";
import { type FileHandle, open } from "node:fs/promises";
import { dirname, join } from "node:path";
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { privateDataHome } from "../../storage/testing/private-data-home";
import { ModelInstaller } from "../downloads/download-manager";
import { systemInfo } from "../testing/builders";
import { installModels, placeModelFiles } from "../testing/installed-models";
import { MUSIC, SFX, storeListing } from "../testing/store-contents";
import { startTestHub } from "../testing/test-hub";
import { manifestText, readManifest } from "./install-manifest";
import { isModelInstalled } from "./store";
import { writeManifestAtomic } from "./store-commit";
import { modelRootAbs, StorePaths } from "./store-paths";

const EARLIER = "2020-01-01T00:00:00.000Z";
const OLDER_LOCK = "0".repeat(64);

beforeEach(async () => {
  await privateDataHome();
  await startTestHub();
  installModels(SFX); // It shares blobs, which no clean-up may take.
});

describe.each([
  { install: "a first install", lay: () => {}, old: "none" },
  { install: "a reinstall", lay: () => layEarlierInstall(), old: "old, whole" },
  { install: "an update", lay: () => layEarlierInstall(OLDER_LOCK), old: "old, whole" },
])("$install", ({ lay, old }) => {
  it("leaves the old install or the new one, wherever the process dies", async () => {
    lay();
    const seen = new Set<string>();
    await install(() => seen.add(installOnDisk()));
    expect([...seen]).toEqual([old, "new, whole"]);
  });

  it("ends as the store says, at whichever step of its commit it is cancelled", async () => {
    lay();
    const before = storeListing();
    // Sooner or later the cancel comes too late.
    for (let cancelAt = 0; ; cancelAt++) {
      let step = 0;
      const { status } = await install((installer) => {
        const commits = installer.getDownloadProgress(MUSIC).status === "finalizing";
        if (commits && step++ === cancelAt) installer.cancelDownload(MUSIC);
      });
      expect(step, "steps reached").toBeGreaterThan(cancelAt);
      if (status === "installed") break;
      expect([status, installOnDisk(), storeListing()]).toEqual(["cancelled", old, before]);
    }
    expect(installOnDisk()).toBe("new, whole");
  });
});

it("has every byte and name on the disk before the manifest counts, and then its name", async () => {
  const manifest = placeModelFiles(MUSIC);
  const synced = { before: [] as number[], after: [] as number[] };
  await onEachSync((inode) => synced[isModelInstalled(MUSIC) ? "after" : "before"].push(inode));

  await writeManifestAtomic(MUSIC, manifest);

  const root = modelRootAbs();
  const folder = join(root, MUSIC);
  const needed = [dirname(dirname(root)), dirname(root), root, folder, join(root, "_blobs/sha256")];
  needed.push(...storeListing(folder).map((name) => join(folder, name)));
  expect(needed.filter((path) => !synced.before.includes(statSync(path).ino))).toEqual([]);
  expect(synced.after).toEqual([statSync(folder).ino]);
});

/**
 * Installs `MUSIC`, and calls `atEachStep` whenever a file operation is about to begin. They come
 * one after another, so what it finds on disk is what a kill at that moment would leave.
 */
async function install(atEachStep: (installer: ModelInstaller) => void) {
  const installer = new ModelInstaller({ readSystem: systemInfo });
  const hook = createHook({
    init(_id, type) {
      if (type === "FSREQPROMISE" || type === "FILEHANDLECLOSEREQ") atEachStep(installer);
    },
  }).enable();
  try {
    await installer.startDownload(MUSIC);
    return await installer.waitForModelDownload(MUSIC);
  } finally {
    hook.disable();
  }
}

function layEarlierInstall(lockDigest?: string) {
  const placed = placeModelFiles(MUSIC);
  const manifest = { ...placed, installedAt: EARLIER, lockDigest: lockDigest ?? placed.lockDigest };
  const snapshots = join(modelRootAbs(), MUSIC, "snapshots");
  renameSync(join(snapshots, placed.lockDigest), join(snapshots, manifest.lockDigest));
  writeFileSync(new StorePaths().manifestAbs(MUSIC), manifestText(manifest));
}

function installOnDisk() {
  const paths = new StorePaths();
  if (!existsSync(paths.manifestAbs(MUSIC))) return "none";
  const manifest = readManifest(MUSIC);
  if (manifest?.version !== 2) return "torn";
  const isWhole = manifest.artifacts.every((artifact) =>
    [paths.blobPathAbs(artifact.sha256), paths.snapshotFileAbs(manifest, artifact)].every(
      (path) => paths.look(path)?.size === artifact.size,
    ),
  );
  return `${manifest.installedAt === EARLIER ? "old" : "new"}, ${isWhole ? "whole" : "damaged"}`;
}

async function onEachSync(listener: (inode: number) => void) {
  const handle = await open(modelRootAbs());
  await handle.close();
  const spy = vi
    .spyOn(Object.getPrototypeOf(handle) as FileHandle, "sync")
    .mockImplementation(async function (this: FileHandle) {
      listener(fstatSync(this.fd).ino);
    });
  onTestFinished(() => spy.mockRestore());
}
