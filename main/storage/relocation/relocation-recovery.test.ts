/*
 * Checks how a move that died during its commit is settled at the next start. Each test builds a
 * fake store with two equal trees, a journal and stored paths that already point at the
 * destination, then damages a tree or a drive and runs the recovery. The end is one of four:
 * settled at the destination, settled at the source, postponed, or failed; the last two keep the
 * journal, so that a later start can try again.
 */
import { mkdirSync, rmSync } from "node:fs";
import { describe, expect, it } from "vitest";
import {
  type FakeStore,
  failWith,
  fakeStore,
  fileSystemError,
  SOME_FILES,
} from "../testing/fake-store";
import { readTree, writeTree } from "../testing/trees";
import { proveStorageContent } from "./content-proof";
import { reconcileStorageRelocationJournal } from "./relocation-recovery";
import { storageInventoryDigest } from "./storage-inventory";

/**
 * Written into either tree, this breaks the match with the journal's digest.
 */
const EDIT = { "generations/kick.wav.peaks.dat": "PEAKS" };
const remove = (path: string) => rmSync(path, { recursive: true });

/** As a process leaves it that died after rewriting the stored paths. */
async function interruptedMove(files = SOME_FILES) {
  const store = fakeStore(files);
  const { sourceRoot, destinationRoot, drive, state } = store;
  const proof = await proveStorageContent(writeTree(destinationRoot, files), "library");
  // Both trees hold the same files, so this one digest vouches for the source as well.
  const inventoryDigest = storageInventoryDigest(proof.inventory);
  state.journal = { noun: "library", base: drive, sourceRoot, destinationRoot, inventoryDigest };
  state.pathsPointAt = destinationRoot;
  return { ...store, recover: () => reconcileStorageRelocationJournal(store.descriptor) };
}

type Case = [name: string, arrange: (store: FakeStore) => unknown];

/**
 * The folder exists but holds nothing, while the journal's digest speaks of files. Recovery takes
 * such a source for lost and asks only the destination for proof.
 */
function emptySource({ sourceRoot }: FakeStore) {
  remove(sourceRoot);
  mkdirSync(sourceRoot);
}

it.each<Case>([
  ["both trees are as recorded", () => {}],
  ["the source's drive is gone", (store) => remove(store.home)],
  ["the source was lost and created anew", emptySource],
])("finishes at the destination when %s", async (_name, arrange) => {
  const store = await interruptedMove();
  arrange(store);

  expect(await store.recover()).toEqual({ status: "settled" });
  expect(store.state).toMatchObject({
    preferred: store.drive,
    active: store.drive,
    journal: null,
    pathsPointAt: store.destinationRoot,
  });
});

// A source that still holds files is enough to settle on, even with the other drive away. An
// edited source wins because adopting the destination would lose the edit.
it.each<Case>([
  ["the destination's drive is gone", (store) => remove(store.drive)],
  ["the destination was edited", (store) => writeTree(store.destinationRoot, EDIT)],
  ["the source was edited", (store) => writeTree(store.sourceRoot, EDIT)],
])("stays at the source, and deletes nothing, when %s", async (_name, arrange) => {
  const store = await interruptedMove();
  arrange(store);
  const trees = () => [readTree(store.sourceRoot), readTree(store.destinationRoot)];
  // Taken after the arrangement, so that the edit itself must survive too.
  const before = trees();

  expect(await store.recover()).toEqual({ status: "settled" });
  expect(store.state).toMatchObject({
    active: null,
    journal: null,
    pathsPointAt: store.sourceRoot,
  });
  expect(trees()).toEqual(before);
});

it.each<Case>([
  ["both drives are away", (store) => remove(store.home)],
  ["the source is empty and the destination away", emptySource],
])("waits, with the journal kept, when %s", async (_name, arrange) => {
  const store = await interruptedMove();
  remove(store.drive);
  arrange(store);
  const before = { ...store.state };

  // The drive is missing in both cases; the source's base joins the list only if it is gone as
  // well.
  expect(await store.recover()).toEqual({
    status: "postponed",
    missingBases: expect.arrayContaining([store.drive]),
  });
  expect(store.state).toEqual(before);
});

// An empty source matches the digest of an empty inventory, so it doesn't count as lost.
it("waits for no drive when the store that moved was empty", async () => {
  const { drive, state, recover } = await interruptedMove({});
  remove(drive);

  expect(await recover()).toEqual({ status: "settled" });
  expect(state).toMatchObject({ active: null, journal: null });
});

describe("fails, with the journal kept,", () => {
  it.each<[...Case, message: string]>([
    [
      "when no drive is away and neither tree is whole",
      (store) => [remove(store.sourceRoot), writeTree(store.destinationRoot, EDIT)],
      "The library relocation record cannot be verified without its source tree.",
    ],
    [
      "when the destination lies in another store",
      ({ descriptor, drive }) => {
        // The other store's root is the whole drive and so contains the destination. The overlap
        // check throws before either tree is proven.
        descriptor.otherStorageRoots = () => [{ noun: "model", root: drive }];
      },
      "Choose a library location outside the model storage folder.",
    ],
  ])("%s", async (_name, arrange, message) => {
    const store = await interruptedMove();
    arrange(store);

    await expect(store.recover()).rejects.toThrow(message);
    expect(store.state).toMatchObject({ active: null, journal: expect.anything() });
  });

  it("and takes the paths back, when a tree changes meanwhile", async () => {
    const { descriptor, sourceRoot, state, recover } = await interruptedMove();
    const { afterMove } = descriptor;
    // Edits the source after the first proof has passed and just before the paths are rewritten.
    // The second proof then fails, and the undo that this wrapper passes on points the paths at
    // the source.
    descriptor.afterMove = async (to, from) => afterMove?.(to, writeTree(from, EDIT));

    await expect(recover()).rejects.toThrow(
      "The library relocation roots changed during recovery.",
    );
    expect(state).toMatchObject({ journal: expect.anything(), pathsPointAt: sourceRoot });
  });
});

// The sync comes after the commit, outside the block that takes the paths back.
it("fails when its commit can't be made durable", async () => {
  const { descriptor, recover } = await interruptedMove();
  descriptor.syncPersistence = failWith(fileSystemError("EIO"));
  await expect(recover()).rejects.toMatchObject({ name: "StorageRelocationPersistenceError" });
});
