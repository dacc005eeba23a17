import { lstatSync } from "node:fs";
import { dirname, resolve } from "node:path";
import { reportDiagnosticError } from "../../frame/diagnostics";
import { unlessUnreachable } from "../../frame/storage-errors";
import { type FileIdentity, isSameFile, realPath } from "../safe-paths";
import { assertReadableAndWritable } from "../store-root";
import { assertStorageContentProofCurrent, proveStorageContent } from "./content-proof";
import { assertOutsideOtherStorageRoots, destinationIsEmpty } from "./destination-plan";
import type { StorageLocationDescriptor, StorageRelocationJournal } from "./storage-descriptor";
import { storageInventoryDigest } from "./storage-inventory";
import { syncCommittedLocations } from "./storage-relocation";

type RecoveryOutcome =
  | { status: "settled" }
  /** The journal stays. Try again when one of these folders is back. */
  | { status: "postponed"; missingBases: [string, ...string[]] };

/**
 * Settles a move that died during its commit: at the destination if that is provably the copy the
 * journal speaks of and the source has nothing newer, else at the source. No tree is ever deleted.
 * Nothing else may use the store meanwhile.
 */
export async function reconcileStorageRelocationJournal(
  descriptor: StorageLocationDescriptor,
): Promise<RecoveryOutcome> {
  const journal = descriptor.readJournal?.();
  if (!journal) return { status: "settled" };
  const { sourceRoot, destinationRoot } = journal;

  const sourceIsLost = !isRealDirectory(sourceRoot) || wasEmptied(journal);
  const witnesses = sourceIsLost ? [destinationRoot] : [destinationRoot, sourceRoot];
  if (await canAdoptDestination(descriptor, journal, witnesses)) {
    await finishAtDestination(descriptor, journal, witnesses);
    return { status: "settled" };
  }

  const [missingBase, ...more] = [sourceRoot, destinationRoot]
    .map((root) => dirname(dirname(root)))
    .filter((base) => !isRealDirectory(base));
  if (sourceIsLost && missingBase) {
    return { status: "postponed", missingBases: [missingBase, ...more] };
  }
  await resolveRelocationToSource(descriptor, journal);
  return { status: "settled" };
}

export function isRealDirectory(path: string) {
  return realDirectoryIdentity(path) !== null;
}

/** Merely asking for a store's root creates it, so a lost source may have come back empty. */
function wasEmptied({ noun, sourceRoot, inventoryDigest }: StorageRelocationJournal) {
  const heldNothing = inventoryDigest === storageInventoryDigest({ entries: [], storedBytes: 0 });
  return !heldNothing && destinationIsEmpty(sourceRoot, noun);
}

async function canAdoptDestination(
  descriptor: StorageLocationDescriptor,
  journal: StorageRelocationJournal,
  witnesses: string[],
) {
  const { noun } = descriptor;
  const { destinationRoot } = journal;
  if (!isRealDirectory(destinationRoot)) return false;
  try {
    assertReadableAndWritable(destinationRoot);
  } catch (error) {
    reportDiagnosticError(`Refusing to adopt an unwritable ${noun} relocation destination`, error);
    return false;
  }
  assertOutsideOtherStorageRoots(descriptor, destinationRoot);

  if (await proveJournalDigest(journal, witnesses)) return true;
  const scope = `Refusing to adopt a ${noun} relocation destination that does not match the source`;
  reportDiagnosticError(scope, destinationRoot);
  return false;
}

async function finishAtDestination(
  descriptor: StorageLocationDescriptor,
  journal: StorageRelocationJournal,
  witnesses: string[],
) {
  const undo = await descriptor.afterMove?.(journal.destinationRoot, journal.sourceRoot);
  try {
    const proofs = await proveJournalDigest(journal, witnesses);
    if (!proofs) {
      throw new Error(`The ${descriptor.noun} relocation roots changed during recovery.`);
    }
    for (const proof of proofs) assertStorageContentProofCurrent(proof);
    assertReadableAndWritable(journal.destinationRoot);
    descriptor.commitLocations(journal.base, journal.base);
  } catch (failure) {
    await undo?.();
    throw failure;
  }
  syncCommittedLocations(descriptor, "storage recovery");
}

/** The proofs of the trees, or null unless each holds exactly what the journal has recorded. */
async function proveJournalDigest(
  { noun, inventoryDigest }: StorageRelocationJournal,
  roots: string[],
) {
  const proofs = [];
  for (const root of roots) {
    if (!isRealDirectory(root)) return null;
    const proof = await proveStorageContent(root, noun);
    if (storageInventoryDigest(proof.inventory) !== inventoryDigest) return null;
    proofs.push(proof);
  }
  return proofs;
}

async function resolveRelocationToSource(
  descriptor: StorageLocationDescriptor,
  { noun, sourceRoot, destinationRoot }: StorageRelocationJournal,
) {
  const before = realDirectoryIdentity(sourceRoot);
  if (before) await descriptor.afterMove?.(sourceRoot, destinationRoot);
  const after = realDirectoryIdentity(sourceRoot);
  if (!before || !after || !isSameFile(before, after)) {
    throw new Error(`The ${noun} relocation record cannot be verified without its source tree.`);
  }
  // Not synced: if this write is lost, the next start comes to the same end.
  descriptor.writeJournal?.(null);
}

/** Null unless the path is a folder, with no link at or above it. */
function realDirectoryIdentity(path: string): FileIdentity | null {
  return unlessUnreachable(() => {
    const first = lstatSync(path, { bigint: true });
    if (!first.isDirectory() || realPath(path) !== resolve(path)) return null;
    const second = lstatSync(path, { bigint: true });
    return second.isDirectory() && isSameFile(first, second) ? first : null;
  });
}
