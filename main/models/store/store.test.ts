/*
 * Checks the model store against real files. Before each test a private data home is set up and
 * `MUSIC` is installed in it, and the test then damages that install, commits over it or cleans up
 * around it. The state tests read the damage back as a reason, while the other groups mostly
 * compare a manifest or a store listing before and after. Paths are worked out by functions at the
 * time of use, since the store's root belongs to the running test.
 */
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { beforeEach, describe, expect, it } from "vitest";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { setSetting } from "../../storage/settings";
import { privateDataHome } from "../../storage/testing/private-data-home";
import { getModelLockEntry } from "../lock";
import { ModelStorageUnavailableError } from "../storage-root";
import { artifactBytes, installModels, placeModelFiles } from "../testing/installed-models";
import { lockedArtifact, MUSIC, QWEN, SFX, storeListing } from "../testing/store-contents";
import { readManifest } from "./install-manifest";
import { getModelInstallState, isModelInstalled, modelRevisionRootAbs } from "./store";
import {
  discardUncommittedSnapshotGeneration,
  gcUnreferencedBlobs,
  pruneSnapshotGenerations,
  removeModelInstall,
} from "./store-cleanup";
import { writeManifestAtomic } from "./store-commit";
import { modelRootAbs, StorePaths } from "./store-paths";

const INVALID = "Model storage is incomplete or its install manifest is invalid.";
const OUTDATED = "The installed artifacts do not match the current model lock.";
const DAMAGED = "The model install is incomplete or damaged.";
const UNREADABLE = "This model's files could not be read. Reinstall it to repair the install.";
const OTHER_DIGEST = "0".repeat(64);
const LEGACY = {
  version: 1,
  artifacts: [{ repo: "a/b", revision: "main", path: "w", etag: "kept", size: 1 }],
};

const dit = lockedArtifact(MUSIC, "dit");
const generation = { modelId: MUSIC, lockDigest: getModelLockEntry(MUSIC).lockDigest };
const inStore = (...names: string[]) => join(modelRootAbs(), ...names);
const manifestPath = () => inStore(MUSIC, "install.json");
const ditBlob = () => new StorePaths().blobPathAbs(dit.sha256);
const ditSnapshot = () => new StorePaths().snapshotFileAbs(generation, dit);

function changeManifest(change: object) {
  writeFileSync(manifestPath(), JSON.stringify({ ...readManifest(MUSIC), ...change }));
}

/**
 * Gives every artifact the same change. An `undefined` value drops the key, because
 * `JSON.stringify` leaves it out, and passing a whole artifact turns the list into copies of that
 * one file with its length unchanged.
 */
function changeArtifacts(change: object) {
  changeManifest({ artifacts: readManifest(MUSIC)?.artifacts.map((a) => ({ ...a, ...change })) });
}

/** Works for root too, whom no permission keeps out. */
function makeManifestUnreadable() {
  // A folder in the manifest's place makes the read itself fail with EISDIR, which is a different
  // case from a manifest that is absent or holds bad JSON.
  rmSync(manifestPath());
  mkdirSync(manifestPath());
}

/**
 * Moves the real file or folder aside and links to it from the old path, so the contents stay
 * reachable and only the link can be the cause of a refusal.
 */
function replaceByLink(path: string) {
  const target = join(temporaryFolder(), "elsewhere");
  renameSync(path, target);
  symlinkSync(target, path);
  return target;
}

beforeEach(async () => {
  await privateDataHome();
  installModels(MUSIC);
});

describe("the install state", () => {
  // Each row spoils a complete install in one way, and the reason tells which check caught it. For
  // a blob cut to `dit.size - 1`, the manifest still matches the lock, so the state gets as far as
  // the size comparison and reports damage.
  it.each<[string, () => unknown, string]>([
    ["no manifest", () => rmSync(manifestPath()), INVALID],
    ["half a manifest", () => truncateSync(manifestPath(), 100), INVALID],
    ["another model's manifest", () => changeManifest({ modelId: SFX }), INVALID],
    ["a path that leaves the store", () => changeArtifacts({ path: "../x" }), INVALID],
    [
      "a legacy manifest",
      () => changeManifest(LEGACY),
      "This install uses legacy manifest v1 and must be reinstalled.",
    ],
    ["an older lock", () => changeManifest({ lockDigest: OTHER_DIGEST }), OUTDATED],
    ["no object ids", () => changeArtifacts({ oid: undefined }), OUTDATED],
    ["one file listed in place of all", () => changeArtifacts(dit), OUTDATED],
    ["a short blob", () => truncateSync(ditBlob(), dit.size - 1), DAMAGED],
    ["a lost blob", () => rmSync(ditBlob()), DAMAGED],
    ["a lost snapshot file", () => rmSync(ditSnapshot()), DAMAGED],
    ["a link for its folder", () => replaceByLink(inStore(MUSIC)), UNREADABLE],
    ["a link for a file", () => replaceByLink(ditSnapshot()), UNREADABLE],
    ["an unreadable manifest", makeManifestUnreadable, UNREADABLE],
  ])("is stale with %s", (_damage, damage, reason) => {
    damage();
    expect(getModelInstallState(MUSIC)).toMatchObject({ status: "stale", reason });
    expect(() => modelRevisionRootAbs(MUSIC)).toThrow("does not have a current installed revision");
  });

  it("is stale for a model that has left the lock", () => {
    // The manifest is changed before the move, since `changeManifest` writes under `MUSIC`. Its
    // model id has to agree with the new folder name, or the state would stop at an invalid
    // manifest and never reach the lock lookup.
    changeManifest({ modelId: "retired" });
    renameSync(inStore(MUSIC), inStore("retired"));
    expect(getModelInstallState("retired").reason).toMatch(/no longer present/);
    expect(getModelInstallState(MUSIC)).toEqual({
      status: "missing",
      manifest: null,
      reason: null,
    });
  });

  it("tells of a drive that is away, and doesn't call its models missing", () => {
    setSetting("activeModelStorageLocation", join(temporaryFolder(), "unplugged"));
    expect(() => getModelInstallState(MUSIC)).toThrow(ModelStorageUnavailableError);
  });

  it("names the folder to load, for a model of two repositories only when asked for one", () => {
    expect(
      readFileSync(join(modelRevisionRootAbs(MUSIC), dit.path)).equals(artifactBytes(dit)),
    ).toBe(true);
    // This model's artifacts come from two repositories, so without a filter there is more than
    // one revision root and no single answer. Naming one repository leaves one root.
    installModels("tada-1b");
    expect(() => modelRevisionRootAbs("tada-1b")).toThrow("exactly one installed revision.");
    expect(readdirSync(modelRevisionRootAbs("tada-1b", "HumeAI/tada-codec"))).toContain("encoder");
  });
});

describe("a commit", () => {
  it("puts the manifest in force, over one that a crash left half written", async () => {
    const manifest = placeModelFiles(QWEN);
    writeFileSync(inStore(QWEN, "install.json.tmp"), "{");
    expect(isModelInstalled(QWEN)).toBe(false);
    await writeManifestAtomic(QWEN, manifest);
    expect(getModelInstallState(QWEN)).toMatchObject({ status: "installed" });
    expect(readdirSync(inStore(QWEN)).sort()).toEqual(["install.json", "snapshots"]);
  });

  it("keeps the old manifest when it is cancelled, outdated, or finds a copy for a link", async () => {
    const before = readFileSync(manifestPath(), "utf8");
    // The changed `installedAt` makes this manifest differ from the one on disk, so a write that
    // slips through shows up in the final comparison.
    const manifest = { ...placeModelFiles(MUSIC), installedAt: "later" };

    const abort = new AbortController();
    const cancelled = writeManifestAtomic(MUSIC, manifest, abort.signal);
    // The signal fires after the call has begun, so a check made only on entry would miss it.
    abort.abort();
    await expect(cancelled).rejects.toThrow("aborted");
    await expect(writeManifestAtomic(MUSIC, { ...manifest, totalBytes: 1 })).rejects.toThrow(
      `Refusing to write a manifest that does not match the lock for ${MUSIC}.`,
    );
    rmSync(ditSnapshot());
    // The copy has the blob's bytes and size but is a separate file, so a comparison of sizes
    // alone would let it pass.
    copyFileSync(ditBlob(), ditSnapshot());
    await expect(writeManifestAtomic(MUSIC, manifest)).rejects.toThrow(
      `Cannot commit an incomplete model artifact: ${dit.path}`,
    );
    expect(readFileSync(manifestPath(), "utf8")).toBe(before);
  });
});

describe("cleaning up", () => {
  it("removes of a model only what is its own", () => {
    const before = storeListing();
    // `SFX` brings one file that `MUSIC` lacks. Removing it must take that blob and the model's
    // folder, and leave the three shared blobs that `MUSIC` still names.
    installModels(SFX);
    removeModelInstall(SFX);
    expect(storeListing()).toEqual(before);
  });

  it("removes a link in a model's place, and not what it points to", () => {
    const target = replaceByLink(inStore(MUSIC));
    const before = storeListing(target);
    removeModelInstall(MUSIC);
    expect(storeListing()).toEqual(["_blobs", "_blobs/sha256"]);
    expect(storeListing(target)).toEqual(before);
  });

  it("refuses a name that leads out of the store", () => {
    expect(() => removeModelInstall("..")).toThrow("Unsafe model storage path component.");
  });

  it("collects what no manifest names, however stale, and leaves foreign names alone", () => {
    mkdirSync(inStore("old"));
    writeFileSync(
      inStore("old", "install.json"),
      JSON.stringify({ ...readManifest(MUSIC), ...LEGACY }),
    );
    // Neither manifest counts as a current install now: one is legacy, the other carries a wrong
    // lock digest and model id. The blobs they name must still be kept, and so must
    // `kept.incomplete`, which goes with the etag in `LEGACY`.
    changeManifest({ lockDigest: OTHER_DIGEST, modelId: "another" });
    const kept = [`sha256/${dit.sha256}.incomplete`, "sha256/notes.txt", "kept.incomplete", "a b"];
    const litter = [`sha256/${OTHER_DIGEST}`, `sha256/${OTHER_DIGEST}.incomplete`, ".DS_Store"];
    for (const name of kept) writeFileSync(inStore("_blobs", name), "");
    // Taken with the kept files in place and before the litter is written, so equality later
    // proves both that the litter went and that nothing else did.
    const before = storeListing();
    for (const name of litter) writeFileSync(inStore("_blobs", name), "");

    expect(gcUnreferencedBlobs().sort()).toEqual(litter.sort());
    expect(storeListing()).toEqual(before);
  });

  it("deletes nothing while a manifest can't be read", () => {
    makeManifestUnreadable();
    const before = storeListing();
    expect(gcUnreferencedBlobs).toThrow("EISDIR");
    // Without the manifest there's no telling whether this generation is the committed one, so
    // discarding has to fail rather than guess.
    expect(() => discardUncommittedSnapshotGeneration(generation)).toThrow("EISDIR");
    expect(storeListing()).toEqual(before);
  });

  it("doesn't follow a link that stands for the blob folder", () => {
    const target = replaceByLink(inStore("_blobs", "sha256"));
    writeFileSync(join(target, OTHER_DIGEST), "not ours");
    expect(gcUnreferencedBlobs).toThrow("Refusing symlinked model storage path");
    expect(existsSync(join(target, OTHER_DIGEST))).toBe(true);
  });

  it.each([
    ["pruning", () => pruneSnapshotGenerations(generation)],
    [
      "discarding",
      () => {
        // The first call names the committed generation and must leave it alone; the second names
        // the extra one and must remove it.
        discardUncommittedSnapshotGeneration(generation);
        discardUncommittedSnapshotGeneration({ modelId: MUSIC, lockDigest: OTHER_DIGEST });
      },
    ],
  ])("keeps just the committed generation when %s", (_how, cleanUp) => {
    const before = storeListing();
    mkdirSync(inStore(MUSIC, "snapshots", OTHER_DIGEST, "a--b"), { recursive: true });
    cleanUp();
    expect(storeListing()).toEqual(before);
  });
});
