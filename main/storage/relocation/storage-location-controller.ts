/*
 * Decides whether a store may change place and by which route, and leaves the copying to the
 * relocation functions. `select`, `reset` and `useDefaultFolder` pass their work through
 * `runRelocation`, which takes the application's lock and the store's own reservation, checks that
 * the store is idle, and gives both back unless a restart is needed. `settingsView` and
 * `moveEstimate` only read, and take neither. The preferred base is the wish and the active base
 * is where the files are; after a deferred reset the two differ.
 */
import type {
  StorageLocationSettingsView,
  StorageRelocationResult,
} from "../../../shared/storage-location";
import { measureStoredBytes } from "../stored-bytes";
import {
  assertOutsideOtherStorageRoots,
  bytesRequiredToCopy,
  destinationIsEmpty,
  destinationPlan,
  resolveDestination,
  type StorageDestination,
  type StorageSource,
} from "./destination-plan";
import { StorageLocationError, StorageRelocationPersistenceError } from "./relocation-errors";
import { removeAbandonedStagingRoots } from "./staging-folders";
import type {
  StorageLocationControllerConfig,
  StorageProgressListener,
} from "./storage-descriptor";
import { inventory } from "./storage-inventory";
import { moveStorage, returnToStorage, syncCommittedLocations } from "./storage-relocation";
import { storageFreeBytesAt } from "./storage-volumes";

interface StorageMoveEstimate {
  storedBytes: number;
  /** The free space that a destination needs; 0 when nothing is stored. */
  requiredBytes: number;
}

export type StorageLocationController = ReturnType<typeof createStorageLocationController>;

/** Held by whichever store is moving: there is one move at a time in the whole application. */
const applicationMoveLock = { isHeld: false };

/** What the application calls to look at, or change, where one store lies. */
export function createStorageLocationController(
  config: StorageLocationControllerConfig,
  { moveLock = applicationMoveLock, planMove = destinationPlan } = {},
) {
  const { descriptor } = config;
  const { noun } = descriptor;
  // The work under way, including its idle check; undefined in between.
  let running: Promise<unknown> | undefined;

  async function settingsView(): Promise<StorageLocationSettingsView> {
    const preferred = config.preferredStorageBase();
    const active = config.activeStorageBase();
    const root = availableRoot();
    const freeBytes = root ? storageFreeBytesAt(root) : 0;
    const measured = root ? await measureStoredBytes(root, config.measureLabel) : undefined;
    return {
      preference: preferred === null ? "default" : "custom",
      selectedLocation: descriptor.displayPath(config.unresolvedRootForStorageBase(preferred)),
      activeLocation: descriptor.displayPath(root ?? config.unresolvedRootForStorageBase(active)),
      activeLocationAvailable: root !== null,
      defaultLocation: descriptor.displayPath(config.unresolvedRootForStorageBase(null)),
      pendingDefaultMove: preferred === null && active !== null,
      storedBytes: measured?.storedBytes ?? 0,
      storedBytesExact: measured?.exact ?? false,
      freeBytes,
    };
  }

  // Stricter than `settingsView`: it throws when the drive is away or the store holds a link,
  // where the view reports zeros or an inexact count.
  function moveEstimate(): StorageMoveEstimate {
    const stored = inventory(config.activeRootAbs(), noun);
    return { storedBytes: stored.storedBytes, requiredBytes: bytesRequiredToCopy(stored) };
  }

  /** Moves the store below a folder that the user picked. */
  async function select(
    pickedFolder: string,
    onProgress?: StorageProgressListener,
  ): Promise<StorageRelocationResult> {
    // Stays outside the reservations, so a folder that is rejected here leaves nothing to release.
    const base = config.canonicalStorageBase(pickedFolder);
    return runRelocation(async () => {
      // Unlike `reset`, this doesn't catch an unavailable drive: there is no deferral here, so the
      // error goes to the caller.
      const source = sourceAt(config.activeRootAbs());
      const destination = resolveDestination(descriptor, base, source.root);
      // Asked before any sweep or plan: a destination that may be returned to is not treated as a
      // target for a fresh copy.
      const outcome = (await isWayBack(destination, source))
        ? await returnToStorage(descriptor, destination, source, onProgress)
        : await moveStorage(
            descriptor,
            await sweepAndPlan(destination, source),
            source,
            onProgress,
          );
      return { status: "updated", ...outcome };
    });
  }

  /** Moves the store to the default folder, or notes that wish when it can't be done now. */
  function reset(onProgress?: StorageProgressListener): Promise<StorageRelocationResult> {
    return runRelocation(async () => {
      const root = availableRoot();
      if (root === null) {
        const availableBytes = storageFreeBytesAt(descriptor.defaultRootAbs());
        return deferReset("unavailable", { requiredBytes: 0, availableBytes });
      }
      const source = sourceAt(root);
      const plan = await sweepAndPlan(resolveDestination(descriptor, null, root), source);
      // Too little space is an answer here and not an error, so the wish can be kept. Exactly the
      // required number of bytes is enough.
      if (plan.availableBytes < plan.requiredBytes) return deferReset("space", plan);
      return { status: "updated", ...(await moveStorage(descriptor, plan, source, onProgress)) };
    });
  }

  /** Leaves a drive that stays away. What is on it stays there, and stored paths keep naming it. */
  function useDefaultFolder(): Promise<StorageRelocationResult> {
    return runRelocation(async () => {
      assertUnreachable();
      await descriptor.beforeMove?.();
      await config.retryRecovery?.();
      // Asked a second time, because recovery may just have found the drive. Then nothing is
      // committed, and the result is the same.
      if (availableRoot() === null) {
        assertOutsideOtherStorageRoots(descriptor, descriptor.defaultRootAbs());
        descriptor.commitLocations(null, null);
        // A persistence error from here keeps both reservations, as `runRelocation` doesn't
        // release them after one.
        syncCommittedLocations(descriptor);
      }
      return { status: "updated", moved: false, cleanupWarning: null };
    });
  }

  function assertUnreachable() {
    if (availableRoot() === null) return;
    const message = `The ${noun} location can be reached, so it stays in use.`;
    throw new StorageLocationError(message, "validation");
  }

  /** Fails as the running move does. */
  async function waitForRelocation() {
    // Waits for the work that runs at the time of the call, and returns at once when there is
    // none.
    await running;
  }

  /** Runs work with both reservations held and the store idle. Refuses instead of waiting. */
  async function runRelocation<Result>(work: () => Promise<Result>): Promise<Result> {
    // Nothing is awaited between this check and taking the lock, so two calls can't both get
    // through.
    if (moveLock.isHeld) {
      const message = "Another storage location change is already in progress.";
      throw new StorageLocationError(message, "busy");
    }
    if (!config.reserveRelocation()) throw new StorageLocationError(config.busyMessage, "busy");
    moveLock.isHeld = true;

    // Called outside the `try`, so it must not throw directly: both reservations would stay held.
    // `whenIdle` is async, which turns even a direct throw of `assertIdle` into a rejection.
    const operation = whenIdle(work);
    running = operation;
    let mustRestart = false;
    try {
      return await operation;
    } catch (failure) {
      mustRestart = failure instanceof StorageRelocationPersistenceError;
      throw failure;
    } finally {
      running = undefined;
      // After a persistence error both stay held, which blocks moves of the other stores on this
      // lock as well.
      if (!mustRestart) {
        moveLock.isHeld = false;
        config.releaseRelocation();
      }
    }
  }

  async function whenIdle<Result>(work: () => Promise<Result>) {
    await config.assertIdle({ rootReachable: availableRoot() !== null });
    return work();
  }

  /** The copy of a killed move takes the very space that its retry needs. */
  async function sweepAndPlan(destination: StorageDestination, source: StorageSource) {
    await removeAbandonedStagingRoots(descriptor, destination);
    return planMove(descriptor, destination, source);
  }

  // Only a store in its default folder can go back, and only to another folder that already holds
  // something. A descriptor without `mayReturnTo` gives undefined, which counts as no.
  async function isWayBack({ root }: StorageDestination, source: StorageSource) {
    if (config.activeStorageBase() !== null || root === source.root) return false;
    return !destinationIsEmpty(root, noun) && descriptor.mayReturnTo?.(root, source.root);
  }

  function deferReset(
    reason: "unavailable" | "space",
    { requiredBytes, availableBytes }: { requiredBytes: number; availableBytes: number },
  ): StorageRelocationResult {
    // The active base is left alone, so the store keeps working where it is and `settingsView`
    // shows a pending move.
    config.setPreferredStorageLocation(null);
    return { status: "deferred", reason, requiredBytes, availableBytes };
  }

  function sourceAt(root: string): StorageSource {
    return { root, inventory: inventory(root, noun) };
  }

  /** Null while the store's drive is away. */
  function availableRoot() {
    try {
      return config.activeRootAbs();
    } catch (error) {
      // Other errors must go on: taken for a missing drive, they would let `useDefaultFolder`
      // abandon a store that is there.
      if (config.isUnavailableError(error)) return null;
      throw error;
    }
  }

  return {
    settingsView,
    moveEstimate,
    select,
    reset,
    useDefaultFolder,
    assertUnreachable,
    runRelocation,
    waitForRelocation,
  };
}
