/*
 * Measures what the application's move of a library costs beyond copying and hashing the same
 * files by hand. For each size a source tree is set up, and both contenders write into fresh
 * directories beside each other, so neither meets what the other wrote. The bare side does its own
 * copying, syncing and hashing, while the other goes through the inventory, the destination plan
 * and `moveStorage`.
 */
import { createHash, randomUUID } from "node:crypto";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join, relative } from "node:path";
import { syncPathSync } from "../../main/storage/durable-files";
import { destinationPlan } from "../../main/storage/relocation/destination-plan";
import type { StorageLocationDescriptor } from "../../main/storage/relocation/storage-descriptor";
import { inventory } from "../../main/storage/relocation/storage-inventory";
import { moveStorage } from "../../main/storage/relocation/storage-relocation";
import { bareWalk, withLibrary } from "./support/large-library";
import { compare, printRatio } from "./support/measure";

const LIBRARIES = {
  "300 MB in 60 files": { fileCount: 60, fileBytes: 5_000_000 },
  "50 MB in 5,000 files": { fileCount: 5000, fileBytes: 10_000 },
};

for (const [name, size] of Object.entries(LIBRARIES)) {
  await withLibrary(size, async (root, folder) => {
    // With `recursive`, `mkdirSync` returns the first directory it created, or undefined if there
    // was nothing to create. The random name makes sure there is, which justifies the cast.
    const emptyFolder = () => mkdirSync(join(folder, randomUUID()), { recursive: true }) as string;
    const { bare, move } = await compare(
      { bare: () => bareMove(root, emptyFolder()), move: () => provenMove(root, emptyFolder()) },
      1,
    );
    printRatio(`A move of ${name}`, move, bare, 1.3);
  });
}

/** A copy with fsync, and one hash of each tree. */
function bareMove(source: string, copy: string) {
  bareWalk(source, (path) => {
    const target = join(copy, relative(source, path));
    mkdirSync(dirname(target), { recursive: true });
    writeFileSync(target, readFileSync(path));
    syncPathSync(target);
  });
  // The copy is read back from its files and not hashed on the way through.
  for (const root of [copy, source]) {
    bareWalk(root, (path) => createHash("sha256").update(readFileSync(path)).digest());
  }
}

function provenMove(sourceRoot: string, base: string) {
  const root = join(base, "Tolmira", "Library");
  const descriptor: StorageLocationDescriptor = {
    noun: "library",
    cleanupSubject: "The library is",
    stagingPrefix: ".Library.moving-",
    reuseMatchingCopy: true,
    defaultRootAbs: () => sourceRoot,
    rootForStorageBase: () => root,
    // The three hooks from here on do nothing, so storing locations and writing a journal aren't
    // part of the measured time.
    commitLocations() {},
    syncPersistence() {},
    writeJournal() {},
    displayPath: String,
  };
  // The inventory is taken inside the timed function, so its cost counts towards the move.
  const source = { root: sourceRoot, inventory: inventory(sourceRoot, "library") };
  return moveStorage(descriptor, destinationPlan(descriptor, { base, root }, source), source);
}
