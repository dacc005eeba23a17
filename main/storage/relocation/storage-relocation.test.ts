/*
 * Moves a small store between real folders and checks the trees, the recorded state and the
 * messages afterwards. Most tests go through the controller of a `fakeStore`, so reservations and
 * planning take part; a few call the mover, the mode check or the progress reporter directly.
 * Failures are caused by replacing a method of the descriptor, or by a progress listener that
 * changes the disk when a phase begins. The groups follow the outcome: a move that works, a
 * destination refused beforehand, a failure that is undone, a failure that has to keep a tree, and
 * one that needs a restart.
 */
import {
  chmodSync,
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  renameSync,
  statSync,
  symlinkSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { describe, expect, it, vi } from "vitest";
import type { StorageRelocationPhase } from "../../../shared/storage-location";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import {
  type FakeStore,
  failWith,
  fakeStore,
  fileSystemError,
  SOME_FILES,
} from "../testing/fake-store";
import { readTree, writeTree } from "../testing/trees";
import { COPY_HEADROOM_BYTES, destinationPlan } from "./destination-plan";
import {
  StorageRelocationPersistenceError,
  storageRelocationFailureMessage,
} from "./relocation-errors";
import { createPhaseReporter } from "./relocation-progress";
import type { StorageProgressListener } from "./storage-descriptor";
import { inventory } from "./storage-inventory";
import { createStorageLocationController } from "./storage-location-controller";
import { moveStorage } from "./storage-relocation";
import { assertDriveKeepsModes } from "./storage-trees";

const DIFFERENT_FILES =
  "That location contains different library files. Choose an empty folder to move the current files.";
const NOT_DURABLE =
  "Tolmira could not make the library storage change durable. Restart Tolmira before using library storage again.";
/**
 * Used both in a destination, before the move, and in the source, in the middle of it. Sizes alone
 * can't reveal this edit.
 */
const SAME_SIZE_EDIT = { "generations/kick.wav.peaks.dat": "PEAKS" };

/** Lets something happen when the move reaches a phase. */
function at(phase: StorageRelocationPhase, happen: () => void): StorageProgressListener {
  return (progress) => {
    // A phase opens with a report of 0 bytes, so this picks its beginning. The change is made
    // inside the listener, before the move goes on.
    if (progress.phase === phase && progress.completedBytes === 0) happen();
  };
}

/**
 * Lists the folder around the destination root, where the copy is built under a name such as
 * `.Library.moving-…`. An empty list therefore means that neither a finished nor a partial copy is
 * left.
 */
function besideDestination({ destinationRoot }: FakeStore) {
  return readdirSync(dirname(destinationRoot)).sort();
}

/**
 * Compares the whole state, so a leftover journal or a reservation that wasn't given back fails
 * the test too.
 */
function expectStillAtSource({ state, sourceRoot }: FakeStore) {
  expect(state).toEqual({
    preferred: null,
    active: null,
    journal: null,
    pathsPointAt: sourceRoot,
    reserved: false,
  });
}

describe("a move", () => {
  it("copies everything with modes and hard links, and leaves the source alone", async () => {
    const { controller, drive, sourceRoot, destinationRoot, state } = fakeStore();
    // Two names for one file: the copy has to link them again, and the totals below still count
    // its bytes once.
    linkSync(join(sourceRoot, "generations/kick.wav"), join(sourceRoot, "twin.wav"));
    // `chmod` ignores the umask, but creating a file doesn't. With a umask of 022, a copy that
    // passes the mode only at creation would end up with 0o644.
    chmodSync(join(sourceRoot, "empty.txt"), 0o666);
    // An empty folder has no file that would bring it along, so it must be copied as an entry of
    // its own.
    mkdirSync(join(sourceRoot, "unused"));
    const before = readTree(sourceRoot);
    const starts: string[] = [];

    const result = await controller.select(drive, ({ phase, completedBytes, totalBytes }) => {
      if (completedBytes === 0) starts.push(`${phase} ${totalBytes}`);
    });

    expect(result).toEqual({
      status: "updated",
      moved: true,
      cleanupWarning: `The library is set to use ${destinationRoot}. The previous copy remains at ${sourceRoot}. You can delete that folder manually when you no longer need it.`,
    });
    // Three phases read or write all bytes, so each has the full total. The first and the last
    // count none and report 0.
    expect(starts).toEqual([
      "preparing 0",
      "copying 400005",
      "verifying-copy 400005",
      "verifying-source 400005",
      "finalizing 0",
    ]);
    expect([readTree(sourceRoot), readTree(destinationRoot)]).toEqual([before, before]);
    // The inventories also compare permission bits and hard link groups, so the twin must be one
    // file with its other name here as well.
    expect(inventory(destinationRoot, "library")).toEqual(inventory(sourceRoot, "library"));
    expect(state).toMatchObject({ preferred: drive, active: drive, pathsPointAt: destinationRoot });
  });

  it("makes the journal durable before any stored path changes", async () => {
    const { controller, descriptor, drive, sourceRoot, destinationRoot, state } = fakeStore();
    const synced: unknown[] = [];
    // The spread takes a copy at the moment of the sync. Keeping the object itself would show the
    // final state twice.
    descriptor.syncPersistence = () => void synced.push({ ...state });
    await controller.select(drive);

    // There are exactly two syncs. At the first the journal is written while everything else is
    // still old, so a crash after it leaves a record of the move. At the second the new place is
    // set and the journal is gone.
    expect(synced).toMatchObject([
      {
        journal: { noun: "library", base: drive, sourceRoot, destinationRoot },
        active: null,
        pathsPointAt: sourceRoot,
      },
      { journal: null, active: drive, pathsPointAt: destinationRoot },
    ]);
  });

  it("to the current place, or of an empty store, moves nothing and warns of nothing", async () => {
    const { controller, descriptor, home, drive, state } = fakeStore({});
    descriptor.beforeMove = vi.fn(async () => {});
    const nothingMoved = { status: "updated", moved: false, cleanupWarning: null };

    // The current place is recognised before `beforeMove` runs, so the store isn't disturbed for
    // nothing.
    expect(await controller.select(home)).toEqual(nothingMoved);
    expect(descriptor.beforeMove).not.toHaveBeenCalled();
    // With nothing to copy the active place still changes. No warning is due, as no files stay
    // behind.
    expect(await controller.select(drive)).toEqual(nothingMoved);
    expect(descriptor.beforeMove).toHaveBeenCalledOnce();
    expect(state.active).toBe(drive);
  });

  it("takes over an empty root, and clears away its own abandoned copies only", async () => {
    const store = fakeStore();
    // A root that holds just a Finder file counts as empty. Of the two abandoned copies, only the
    // one named after this store's folder may go.
    writeTree(dirname(store.destinationRoot), {
      "Library/.DS_Store": "",
      ".Library.moving-killed/half.wav": "",
      ".Models.moving-killed/half.bin": "",
    });
    const planMove: typeof destinationPlan = (...plan) => {
      // Three entries were written above. Two are left when the plan is made, so the abandoned
      // copy no longer takes up space that the plan measures.
      expect(besideDestination(store), "as free space is measured").toHaveLength(2);
      return destinationPlan(...plan);
    };
    await createStorageLocationController(store.config, { planMove }).select(store.drive);

    expect(besideDestination(store)).toEqual([".Models.moving-killed", "Library"]);
    expect(readTree(store.destinationRoot)).toEqual(SOME_FILES);
  });

  it("adopts an identical copy instead of copying", async () => {
    const { controller, drive, destinationRoot, state } = fakeStore();
    const { ino } = statSync(writeTree(destinationRoot, SOME_FILES));

    const result = await controller.select(drive);
    // Nothing was copied, but the old files still lie at the source, so the warning is given all
    // the same.
    expect(result).toMatchObject({ moved: false, cleanupWarning: expect.any(String) });
    // The same inode shows that the folder itself was kept and not replaced by an equal one.
    expect([state.active, statSync(destinationRoot).ino]).toEqual([drive, ino]);
  });

  it("needs the stored bytes and some headroom, and not a byte more", async () => {
    const { descriptor, drive, sourceRoot, destinationRoot } = fakeStore();
    const source = { root: sourceRoot, inventory: inventory(sourceRoot, "library") };
    const plan = destinationPlan(descriptor, { base: drive, root: destinationRoot }, source);
    const requiredBytes = 400_005 + COPY_HEADROOM_BYTES;
    // Calls the mover directly with a made-up amount of free space, to meet the limit to the byte.
    const moveWith = (availableBytes: number) =>
      moveStorage(descriptor, { ...plan, availableBytes }, source);

    await expect(moveWith(requiredBytes - 1)).rejects.toMatchObject({
      code: "disk",
      requiredBytes,
      availableBytes: requiredBytes - 1,
    });
    // Uses the same plan and source again, so the refused attempt must have changed nothing that
    // they describe.
    expect(await moveWith(requiredBytes)).toMatchObject({ moved: true });
  });
});

describe("a destination is refused, with both folders untouched, when it", () => {
  it.each<{ name: string; arrange: (store: FakeStore) => unknown; refusal: string }>([
    {
      name: "holds other files",
      arrange: (store) => writeTree(store.destinationRoot, { "theirs.wav": "" }),
      refusal: DIFFERENT_FILES,
    },
    {
      name: "differs only in content",
      arrange: (store) => writeTree(store.destinationRoot, { ...SOME_FILES, ...SAME_SIZE_EDIT }),
      refusal: DIFFERENT_FILES,
    },
    {
      name: "holds a copy that the store can't reuse",
      // The tree is identical and would be adopted otherwise; the descriptor's flag alone turns it
      // into a refusal.
      arrange(store) {
        store.descriptor.reuseMatchingCopy = false;
        writeTree(store.destinationRoot, SOME_FILES);
      },
      refusal:
        "The selected location already contains Tolmira library data. Choose another folder.",
    },
    {
      name: "has a file in the root's place",
      arrange: (store) => writeTree(store.drive, { "Tolmira/Library": "" }),
      refusal: "The selected location already contains an unsafe Tolmira library path.",
    },
    {
      name: "leads into the store itself",
      // By its text the destination lies on the drive, but the link leads into the source. The
      // path has to be resolved before the two are compared.
      arrange: (store) => symlinkSync(store.sourceRoot, join(store.drive, "Tolmira")),
      refusal: "Choose a library location outside the current library folder.",
    },
    {
      name: "lies in another store",
      arrange(store) {
        store.descriptor.otherStorageRoots = () => [{ noun: "model", root: store.drive }];
      },
      refusal: "Choose a library location outside the model storage folder.",
    },
  ])("$name", async ({ arrange, refusal }) => {
    const store = fakeStore();
    arrange(store);
    // Taken after `arrange`, so the comparison below covers what was already there and would also
    // show a staging folder left on the drive.
    const before = readTree(store.drive);

    await expect(store.controller.select(store.drive)).rejects.toMatchObject({
      code: "validation",
      message: refusal,
    });
    expect([readTree(store.drive), readTree(store.sourceRoot)]).toEqual([before, SOME_FILES]);
    expectStillAtSource(store);
  });

  it("doesn't keep file modes", () => {
    const folder = temporaryFolder();
    const files = inventory(writeTree(temporaryFolder(), SOME_FILES), "model");
    // Acts like a drive that gives every file the mode 0o777, whatever mode was asked for.
    const setMode = (path: unknown) => chmodSync(String(path), 0o777);

    expect(() => assertDriveKeepsModes(folder, files, "model", { setMode })).toThrow(
      expect.objectContaining({
        code: "validation",
        message: expect.stringMatching(/permissions/),
      }),
    );
    // The check tries modes out on the drive itself, and has to clear its trial away even when it
    // refuses.
    expect(readdirSync(folder)).toEqual([]);
  });
});

describe("a move that fails leaves the store where it was, and no copy", () => {
  it.each<{ phase: StorageRelocationPhase; message: string }>([
    { phase: "verifying-copy", message: "Copied library storage did not match the source." },
    {
      phase: "finalizing",
      message: "The library storage changed while its contents were being verified.",
    },
  ])("when the source changes at '$phase'", async ({ phase, message }) => {
    const store = fakeStore();
    // At 'verifying-copy' the copy already holds the old bytes and the source gets new ones. At
    // 'finalizing' both have been read, so the change must be noticed without another comparison
    // of contents.
    const edit = () => writeTree(store.sourceRoot, SAME_SIZE_EDIT);

    await expect(store.controller.select(store.drive, at(phase, edit))).rejects.toThrow(message);
    expect(besideDestination(store)).toEqual([]);
    expectStillAtSource(store);
  });

  it.each(["writeJournal", "syncPersistence", "commitLocations"] as const)(
    "when %s fails",
    async (step) => {
      const store = fakeStore();
      // Fails once only, so the undo may call the same method again and succeed. The state checked
      // below depends on that.
      vi.spyOn(store.descriptor, step).mockImplementationOnce(failWith(fileSystemError("ENOSPC")));

      await expect(store.controller.select(store.drive)).rejects.toThrow("ENOSPC");
      expect(besideDestination(store)).toEqual([]);
      expectStillAtSource(store);
    },
  );

  it("when somebody else fills the destination meanwhile", async () => {
    const store = fakeStore();
    const fill = () => writeTree(store.destinationRoot, { "theirs.wav": "" });
    const failure = await store.controller.select(store.drive, at("copying", fill)).catch((e) => e);

    expect(storageRelocationFailureMessage(failure)).toBe(
      "A destination folder changed during the move. The original files were kept.",
    );
    // The move's own copy is gone from beside the root, while the file that somebody else put
    // there is kept.
    expect(readTree(store.drive)).toEqual({ "Tolmira/Library/theirs.wav": "" });
  });
});

describe("a move that fails keeps a tree", () => {
  it("that lies on a pulled drive, and names it", async () => {
    const store = fakeStore();
    // Renaming the drive makes its path vanish in the middle of the copy, as pulling it out would.
    const pull = () => renameSync(store.drive, join(temporaryFolder(), "away"));

    await expect(store.controller.select(store.drive, at("copying", pull))).rejects.toThrow(
      `The drive became unavailable during the move. Reconnect it and retry. The incomplete copy remains at ${store.drive}/Tolmira/.Library.moving-`,
    );
    // Cleaning up must not create folders at the missing path, or they would pass for the drive.
    expect(existsSync(store.drive)).toBe(false);
    expectStillAtSource(store);
  });

  it("that it had only adopted", async () => {
    const store = fakeStore();
    writeTree(store.destinationRoot, SOME_FILES);
    store.descriptor.commitLocations = failWith(fileSystemError("EIO"));

    await expect(store.controller.select(store.drive)).rejects.toThrow("EIO");
    // The tree was there before the move, so the undo has no right to delete it.
    expect(readTree(store.destinationRoot)).toEqual(SOME_FILES);
    expectStillAtSource(store);
  });

  it("into which somebody has put a file", async () => {
    const store = fakeStore();
    const extra = { "theirs.wav": "precious" };
    // The first sync comes before any stored path changes, so the move can still go back. Deleting
    // its copy would take the new file along, so the whole tree stays.
    store.descriptor.syncPersistence = () => void writeTree(store.destinationRoot, extra);

    await expect(store.controller.select(store.drive)).rejects.toThrow("storage changed");
    expect(readTree(store.destinationRoot)).toEqual({ ...SOME_FILES, ...extra });
    expectStillAtSource(store);
  });
});

describe("a move that can't be made durable undoes nothing and keeps the store reserved", () => {
  const notDurable = new StorageRelocationPersistenceError("library", null);

  it.each<{ name: string; arrange: (store: FakeStore) => void; journalStays: boolean }>([
    {
      name: "the stored paths can't be rewritten",
      arrange: ({ descriptor }) => Object.assign(descriptor, { afterMove: failWith(notDurable) }),
      journalStays: true,
    },
    {
      name: "the stored paths can't be restored",
      arrange({ descriptor }) {
        // Here `afterMove` succeeds and returns its undo, which fails. The failing commit is what
        // causes the undo to be called.
        descriptor.afterMove = async () => failWith(notDurable);
        descriptor.commitLocations = failWith(fileSystemError("EIO"));
      },
      journalStays: true,
    },
    {
      name: "the committed settings can't be synced",
      arrange({ descriptor, state }) {
        descriptor.syncPersistence = () => {
          // No active place is set at the first sync, which therefore passes. The second follows
          // the commit, when the journal has already been cleared, so none stays.
          if (state.active) throw fileSystemError("EIO");
        };
      },
      journalStays: false,
    },
  ])("when $name", async ({ arrange, journalStays }) => {
    const store = fakeStore();
    arrange(store);

    await expect(store.controller.select(store.drive)).rejects.toThrow(NOT_DURABLE);
    expect(readTree(store.destinationRoot)).toEqual(SOME_FILES);
    expect([store.state.journal !== null, store.state.reserved]).toEqual([journalStays, true]);
    // The lock is still held, so this is refused before a second move could touch either tree.
    await expect(store.controller.reset()).rejects.toThrow(
      "Another storage location change is already in progress.",
    );
  });
});

it("reports bytes at most ten times a second, and always the last ones", () => {
  const reported: number[] = [];
  let now = 0;
  const begin = createPhaseReporter(
    ({ completedBytes }) => reported.push(completedBytes),
    () => now,
  );
  const count = begin("copying", 7);
  // Calls at 0, 40, … 240 ms raise the count from 1 to 7. After the 1 at 0 ms, 2 and 3 come within
  // 100 ms and are dropped; 4 is reported at 120 ms, 5 and 6 are dropped, and 7 ends the phase.
  for (; now < 7 * 40; now += 40) count(1);
  expect(reported).toEqual([0, 1, 4, 7]);
});
