import { existsSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import type {
  StorageLocationControllerConfig,
  StorageLocationDescriptor,
  StorageRelocationJournal,
} from "../relocation/storage-descriptor";
import { createStorageLocationController } from "../relocation/storage-location-controller";
import type { StorageBase } from "../store-root";
import { type Tree, writeTree } from "./trees";

export const SOME_FILES: Tree = {
  "generations/kick.wav": "boom".repeat(100_000),
  "generations/kick.wav.peaks.dat": "peaks",
  "empty.txt": "",
};

export type FakeStore = ReturnType<typeof fakeStore>;

/**
 * A store with real files whose settings are a plain object. It lies at its default root, and
 * `drive` is an empty folder to move it to. Replace members of `descriptor` to make a step fail.
 */
export function fakeStore(files = SOME_FILES) {
  const [home, drive] = [temporaryFolder(), temporaryFolder()];
  const rootOf = (base: StorageBase) => join(base ?? home, "Tolmira", "Library");
  const sourceRoot = writeTree(rootOf(null), files);
  const state = {
    preferred: null as StorageBase,
    active: null as StorageBase,
    journal: null as StorageRelocationJournal | null,
    /** Where the stored absolute paths point. */
    pathsPointAt: sourceRoot,
    reserved: false,
  };
  const unavailable = new Error("The drive is away.");

  const descriptor: StorageLocationDescriptor = {
    noun: "library",
    cleanupSubject: "The library is",
    stagingPrefix: ".Library.moving-",
    reuseMatchingCopy: true,
    defaultRootAbs() {
      mkdirSync(sourceRoot, { recursive: true });
      return sourceRoot;
    },
    rootForStorageBase: rootOf,
    commitLocations: (preferred, active) =>
      void Object.assign(state, { preferred, active, journal: null }),
    syncPersistence() {},
    async afterMove(to, from) {
      state.pathsPointAt = to;
      return async () => void Object.assign(state, { pathsPointAt: from });
    },
    writeJournal: (journal) => void Object.assign(state, { journal }),
    readJournal: () => state.journal,
    displayPath: (path) => path,
  };

  const config: StorageLocationControllerConfig = {
    descriptor,
    reserveRelocation: () => !state.reserved && Object.assign(state, { reserved: true }).reserved,
    releaseRelocation: () => void Object.assign(state, { reserved: false }),
    busyMessage: "The store is busy.",
    assertIdle: async () => {},
    activeRootAbs() {
      if (state.active !== null && !existsSync(state.active)) throw unavailable;
      return rootOf(state.active);
    },
    isUnavailableError: (error) => error === unavailable,
    preferredStorageBase: () => state.preferred,
    activeStorageBase: () => state.active,
    setPreferredStorageLocation: (preferred) => void Object.assign(state, { preferred }),
    canonicalStorageBase: (chosen) => (chosen === home ? null : chosen),
    unresolvedRootForStorageBase: rootOf,
    measureLabel: "Measuring",
  };

  return {
    home,
    drive,
    sourceRoot,
    destinationRoot: rootOf(drive),
    state,
    descriptor,
    config,
    controller: createStorageLocationController(config, { moveLock: { isHeld: false } }),
  };
}

export function fileSystemError(code: string) {
  return Object.assign(new Error(code), { code });
}

/** A step that fails. */
export function failWith(error: Error) {
  return (): never => {
    throw error;
  };
}
