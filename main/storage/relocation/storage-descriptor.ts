import type { StorageRelocationProgress } from "../../../shared/storage-location";
import type { StorageBase } from "../store-root";
import type { StorageNoun } from "./relocation-errors";

/** Everything particular to a store that the relocation engine needs to move it. */
export interface StorageLocationDescriptor {
  noun: StorageNoun;
  /** Opens the sentence about the copy that stays behind: "The library is", "Models are". */
  cleanupSubject: string;
  stagingPrefix: string;
  /** May create the folder. */
  defaultRootAbs(): string;
  rootForStorageBase(base: string, create: boolean): string;
  /** Writes both bases at once, or neither, and clears the store's journal in the same write. */
  commitLocations(preferred: StorageBase, active: StorageBase): void;
  /** Makes the settings survive a power cut. */
  syncPersistence(): void;
  /** A destination that already holds the very same tree may be adopted instead of copied. */
  reuseMatchingCopy: boolean;
  /** Refuses a base with a `StorageLocationError`. */
  validateDestination?(base: StorageBase): void | Promise<void>;
  /** Releases whatever holds the old root. */
  beforeMove?(): Promise<void>;
  /**
   * Rewrites stored absolute paths, all or none, and answers how to rewrite them back. Both
   * report every failure as a `StorageRelocationPersistenceError`.
   */
  afterMove?(destinationRoot: string, sourceRoot: string): Promise<UndoRewrite | undefined>;
  /** A store without a journal has no recovery at start-up. */
  writeJournal?(journal: StorageRelocationJournal | null): void;
  readJournal?(): StorageRelocationJournal | null;
  /** Roots that a destination must neither contain nor lie in. */
  otherStorageRoots?(): OtherStorageRoot[];
  /**
   * The way back after "Use Default Folder": whether the tree at `oldRoot` is the one that was left
   * behind, and nothing has been put into the default root since. It is then taken as it is.
   */
  mayReturnTo?(oldRoot: string, defaultRoot: string): Promise<boolean>;
  displayPath(path: string): string;
}

export type UndoRewrite = () => Promise<void>;

export interface OtherStorageRoot {
  noun: StorageNoun;
  root: string;
}

/** Stands in the settings from the moment a move begins its commit until that is complete. */
export interface StorageRelocationJournal {
  noun: StorageNoun;
  /** Of the destination. */
  base: StorageBase;
  sourceRoot: string;
  destinationRoot: string;
  /** Of the destination's proven inventory. */
  inventoryDigest: string;
}

export type StorageProgressListener = (progress: StorageRelocationProgress) => void;

/** What a store hands to `createStorageLocationController`. Spreading a `StoreRoot` gives half. */
export interface StorageLocationControllerConfig {
  descriptor: StorageLocationDescriptor;
  /** Takes the store's own reservation; false when something else holds it. */
  reserveRelocation(): boolean;
  releaseRelocation(): void;
  busyMessage: string;
  /**
   * Refuses with a busy `StorageLocationError` while something uses the store. When the root is
   * unreachable, only what runs in this process counts: queued jobs wait for that very drive.
   */
  assertIdle(state: { rootReachable: boolean }): Promise<void>;
  /** Tries once more to settle an interrupted move that had to wait for a drive. */
  retryRecovery?(): Promise<void>;
  activeRootAbs(): string;
  isUnavailableError(error: unknown): boolean;
  preferredStorageBase(): StorageBase;
  activeStorageBase(): StorageBase;
  setPreferredStorageLocation(base: StorageBase): void;
  canonicalStorageBase(chosen: string): StorageBase;
  unresolvedRootForStorageBase(base: StorageBase): string;
  /** The log scope for failures while the stored bytes are counted. */
  measureLabel: string;
}
