import { lstatSync, readdirSync } from "node:fs";
import { MIB } from "../../../shared/byte-units";
import { unlessAbsent, unlessUnreachable } from "../../frame/storage-errors";
import { pathContainsOnDisk } from "../safe-paths";
import type { StorageBase } from "../store-root";
import { StorageLocationError, type StorageNoun } from "./relocation-errors";
import type { StorageLocationDescriptor } from "./storage-descriptor";
import {
  FINDER_FILE_NAME,
  inventoriesMatch,
  inventory,
  type StorageInventory,
} from "./storage-inventory";
import { storageFreeBytesAt } from "./storage-volumes";

export const COPY_HEADROOM_BYTES = 64 * MIB;

export interface StorageSource {
  root: string;
  inventory: StorageInventory;
}

export interface StorageDestination {
  base: StorageBase;
  root: string;
}

export interface StorageDestinationPlan extends StorageDestination {
  availableBytes: number;
  /** 0 when nothing is copied. */
  requiredBytes: number;
  /** The root already holds what looks like the same tree. */
  reuseExistingCopy: boolean;
}

/** Where the store would lie under a base. Refuses a place that overlaps it or another store. */
export function resolveDestination(
  descriptor: StorageLocationDescriptor,
  base: StorageBase,
  sourceRoot: string,
): StorageDestination {
  const { noun } = descriptor;
  const root =
    base === null ? descriptor.defaultRootAbs() : descriptor.rootForStorageBase(base, false);
  if (root !== sourceRoot) {
    if (overlapOnDisk(root, sourceRoot)) {
      throw refusal(`Choose a ${noun} location outside the current ${noun} folder.`);
    }
    assertOutsideOtherStorageRoots(descriptor, root);
  }
  return { base, root };
}

/** What a move there would take. Refuses a destination that holds anything but the same tree. */
export function destinationPlan(
  descriptor: StorageLocationDescriptor,
  destination: StorageDestination,
  source: StorageSource,
): StorageDestinationPlan {
  const { noun, reuseMatchingCopy } = descriptor;
  const { base, root } = destination;
  // The default root exists by now, and may lie behind a link to another drive than the home's.
  const availableBytes = storageFreeBytesAt(base ?? root);
  const plan = { base, root, availableBytes, requiredBytes: 0, reuseExistingCopy: false };
  if (root === source.root) return plan;

  if (reuseMatchingCopy && !destinationIsEmpty(root, noun)) {
    if (!inventoriesMatch(inventory(root, noun), source.inventory)) {
      throw differentFilesError(descriptor, destination, source);
    }
    return { ...plan, reuseExistingCopy: true };
  }
  assertEmptyDestination(root, noun);
  return { ...plan, requiredBytes: bytesRequiredToCopy(source.inventory) };
}

export function bytesRequiredToCopy({ storedBytes }: StorageInventory) {
  return storedBytes === 0 ? 0 : storedBytes + COPY_HEADROOM_BYTES;
}

export function assertOutsideOtherStorageRoots(
  descriptor: StorageLocationDescriptor,
  root: string,
) {
  const other = descriptor.otherStorageRoots?.().find((store) => overlapOnDisk(store.root, root));
  if (other) {
    throw refusal(`Choose a ${descriptor.noun} location outside the ${other.noun} storage folder.`);
  }
}

/** A root whose drive doesn't answer overlaps nothing that does. */
export function overlapOnDisk(a: string, b: string) {
  return unlessUnreachable(() => pathContainsOnDisk(a, b) || pathContainsOnDisk(b, a)) ?? false;
}

export function destinationIsEmpty(root: string, noun: StorageNoun) {
  const stats = unlessAbsent(() => lstatSync(root));
  if (!stats) return true;
  if (!stats.isDirectory()) {
    throw refusal(`The selected location already contains an unsafe Tolmira ${noun} path.`);
  }
  return readdirSync(root, { withFileTypes: true }).every(
    (entry) => entry.name === FINDER_FILE_NAME && entry.isFile(),
  );
}

export function assertEmptyDestination(root: string, noun: StorageNoun) {
  if (destinationIsEmpty(root, noun)) return;
  throw refusal(
    `The selected location already contains Tolmira ${noun} data. Choose another folder.`,
  );
}

export function differentFilesError(
  { noun, displayPath }: StorageLocationDescriptor,
  { base, root }: StorageDestination,
  source: StorageSource,
) {
  return refusal(
    base === null
      ? // Nobody can choose another default folder, and a store only leaves it by a move.
        `${displayPath(root)} still holds the copy that an earlier move left there. The current ${noun} files are in ${displayPath(source.root)}. Rename or delete the old copy, then try again.`
      : `That location contains different ${noun} files. Choose an empty folder to move the current files.`,
  );
}

function refusal(message: string) {
  return new StorageLocationError(message, "validation");
}
