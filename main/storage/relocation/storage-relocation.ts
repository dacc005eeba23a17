/*
 * Moves a store to another folder, or returns it to an earlier one, and commits the new location.
 * There are three ways: a fresh copy is staged and renamed into place, an existing copy is proven
 * equal and adopted, or a return switches without copying. All three end in switchLocation, which
 * has the stored paths rewritten, takes a last look and then commits the settings. The type of a
 * failure steers the cleaning up: after a StorageRelocationPersistenceError the copy and the
 * journal stay, after other failures the journal is cleared and a fresh copy withdrawn.
 */
import { existsSync } from "node:fs";
import { dirname } from "node:path";
import { reportDiagnosticError } from "../../frame/diagnostics";
import { isConfirmedAbsence } from "../../frame/storage-errors";
import { syncFolder } from "../durable-files";
import { assertReadableAndWritable } from "../store-root";
import {
  assertStorageContentProofCurrent,
  proveStorageContent,
  rebindStorageContentProofAfterRename,
  type StorageContentProof,
} from "./content-proof";
import {
  differentFilesError,
  type StorageDestination,
  type StorageDestinationPlan,
  type StorageSource,
} from "./destination-plan";
import {
  driveLostError,
  StorageLocationError,
  StorageRelocationPersistenceError,
} from "./relocation-errors";
import { type BeginPhase, createPhaseReporter } from "./relocation-progress";
import {
  boundaryOf,
  createStagingRoot,
  discardStagingRoot,
  renameIntoPlace,
  withdrawCopy,
} from "./staging-folders";
import type {
  StorageLocationDescriptor,
  StorageProgressListener,
  UndoRewrite,
} from "./storage-descriptor";
import { inventoriesMatch, storageInventoryDigest } from "./storage-inventory";
import { assertDriveKeepsModes, copyStorageTree, syncStorageTree } from "./storage-trees";

interface StorageMoveOutcome {
  /** A copy was made, of a source that held something. */
  moved: boolean;
  /** Tells where the previous copy remains. */
  cleanupWarning: string | null;
}

/**
 * What one move hands from step to step. Calling begin opens a phase; with a byte total it also
 * gives the counter that the copying or proving reports to.
 */
interface Move {
  descriptor: StorageLocationDescriptor;
  destination: StorageDestination;
  source: StorageSource;
  begin: BeginPhase;
}

interface Proofs {
  destination: StorageContentProof;
  source: StorageContentProof;
}

/**
 * Moves a store: copies it beside the destination, proves copy and source equal, renames the copy
 * into place, and commits. The source is never changed. After a failure the store is where it was,
 * unless the failure is a `StorageRelocationPersistenceError`: then the next start settles it.
 *
 * The caller holds the store's reservation throughout.
 */
export async function moveStorage(
  descriptor: StorageLocationDescriptor,
  plan: StorageDestinationPlan,
  source: StorageSource,
  onProgress?: StorageProgressListener,
): Promise<StorageMoveOutcome> {
  const move = await prepareMove(descriptor, plan, source, onProgress);
  // The store already lies at this root, so only the base is committed, and no journal, proof or
  // warning is needed.
  if (plan.root === source.root) {
    descriptor.commitLocations(plan.base, plan.base);
    descriptor.syncPersistence();
    return { moved: false, cleanupWarning: null };
  }
  // Adopting writes no second copy, so the space check below is skipped. The warning still
  // appears, because the source folder stays behind.
  if (plan.reuseExistingCopy) {
    await adoptExistingCopy(move);
    return { moved: false, cleanupWarning: retainedCopyMessage(move) };
  }
  assertEnoughSpace(descriptor, plan);
  await makeFreshCopy(move);
  // An empty store is staged, proven and committed like any other, but it reports no move and no
  // copy left behind.
  const moved = source.inventory.entries.length > 0;
  return { moved, cleanupWarning: moved ? retainedCopyMessage(move) : null };
}

/** Goes back to a tree that the store had to leave behind, as it is. Nothing is copied or proven. */
export async function returnToStorage(
  descriptor: StorageLocationDescriptor,
  destination: StorageDestination,
  source: StorageSource,
  onProgress?: StorageProgressListener,
): Promise<StorageMoveOutcome> {
  const move = await prepareMove(descriptor, destination, source, onProgress);
  await descriptor.beforeMove?.();
  move.begin("finalizing");
  // Without proofs, the last look can only ask whether the tree can be read and written.
  await switchLocation(move, () => assertReadableAndWritable(destination.root));
  // Bytes decide here, not entries as in moveStorage: a source with storedBytes of 0 brings no
  // warning, even if it lists entries.
  const leavesFiles = source.inventory.storedBytes > 0;
  return { moved: false, cleanupWarning: leavesFiles ? retainedCopyMessage(move) : null };
}

/** After the settings have changed, a failed sync leaves open which of the two will survive. */
export function syncCommittedLocations(descriptor: StorageLocationDescriptor, blocked = "storage") {
  try {
    descriptor.syncPersistence();
  } catch (error) {
    const { noun } = descriptor;
    const scope = `Blocking ${noun} ${blocked} after its settings commit could not be synced`;
    reportDiagnosticError(scope, error);
    // This type tells the callers to leave the copy and the journal alone, since the settings on
    // disk may already name the new place.
    throw new StorageRelocationPersistenceError(noun, error);
  }
}

async function prepareMove(
  descriptor: StorageLocationDescriptor,
  destination: StorageDestination,
  source: StorageSource,
  onProgress?: StorageProgressListener,
): Promise<Move> {
  const begin = createPhaseReporter(onProgress);
  begin("preparing");
  // An unfinished move has to be settled before another starts. Descriptors without a journal skip
  // this check.
  if (descriptor.readJournal?.()) {
    throw new StorageLocationError(
      `Restart Tolmira to finish the pending ${descriptor.noun} storage recovery before choosing another location.`,
      "busy",
    );
  }
  // Runs before beforeMove and before any file is touched, so a refusal leaves nothing to undo.
  await descriptor.validateDestination?.(destination.base);
  return { descriptor, destination, source, begin };
}

function assertEnoughSpace(
  { noun }: StorageLocationDescriptor,
  { requiredBytes, availableBytes }: StorageDestinationPlan,
) {
  // An exact fit is enough: with 500 bytes required, 500 available pass and 499 throw.
  if (availableBytes >= requiredBytes) return;
  throw new StorageLocationError(
    `The selected location does not have enough free space for the current ${noun} data.`,
    "disk",
    { requiredBytes, availableBytes },
  );
}

async function adoptExistingCopy(move: Move) {
  const { descriptor, destination, source, begin } = move;
  await descriptor.beforeMove?.();
  const proofs = await proveEqual(move, destination.root);
  if (!proofs) throw differentFilesError(descriptor, destination, source);

  begin("finalizing");
  // Somebody else may have made this copy, a moment ago.
  await syncStorageTree(destination.root, proofs.destination.inventory);
  await syncFoldersAbove(destination);
  // The syncing took time in which files could change, so the proofs are checked before the
  // journal is written, and again just before the commit.
  assertProofsHold(proofs);
  try {
    await commitDestination(move, proofs);
  } catch (failure) {
    // Only the journal goes. The copy was there before this move, so a failure must not remove it.
    if (!(failure instanceof StorageRelocationPersistenceError)) clearJournal(descriptor);
    throw failure;
  }
}

async function makeFreshCopy(move: Move) {
  const { descriptor, destination } = move;
  await descriptor.beforeMove?.();
  const stagingRoot = await createStagingRoot(descriptor, destination);
  // Stays outside the try: stageCopy discards its own staging folder when it fails, and the catch
  // below may only withdraw a copy that has reached the destination.
  const staged = await stageCopy(move, stagingRoot);
  try {
    // The proof was taken under the staging path, so it has to be bound to the new root before it
    // can be checked there.
    const copy = rebindStorageContentProofAfterRename(staged.destination, destination.root);
    await syncFoldersAbove(destination);
    await commitDestination(move, { ...staged, destination: copy });
  } catch (failure) {
    if (failure instanceof StorageRelocationPersistenceError) throw failure;
    // The copy goes first and the journal second. If the withdrawal is cut short, the journal is
    // still there for the next start.
    await withdrawCopy({ ...staged.destination, root: destination.root }, stagingRoot);
    clearJournal(descriptor);
    throw failure;
  }
}

/** Ends with a proven copy at the destination root, or with none at all. */
async function stageCopy(move: Move, stagingRoot: string): Promise<Proofs> {
  const { descriptor, destination, source, begin } = move;
  try {
    assertDriveKeepsModes(stagingRoot, source.inventory, descriptor.noun);
    const countBytes = begin("copying", source.inventory.storedBytes);
    await copyStorageTree(source.root, stagingRoot, source.inventory, countBytes);

    const proofs = await proveEqual(move, stagingRoot);
    if (!proofs) {
      const message = `Copied ${descriptor.noun} storage did not match the source.`;
      throw new StorageLocationError(message, "storage");
    }
    // The source was read after the copy was proven, which can take long, so the copy gets another
    // look right before it is renamed.
    assertStorageContentProofCurrent(proofs.destination);
    begin("finalizing");
    renameIntoPlace(stagingRoot, destination.root);
    return proofs;
  } catch (failure) {
    begin("cleaning-up");
    // An absence error means a lost drive only if the source root or the folder around the staging
    // root is gone too. If both still exist, one missing file keeps its own error.
    const lostDrive =
      isConfirmedAbsence(failure) && !(existsSync(source.root) && existsSync(dirname(stagingRoot)));
    const reason = lostDrive ? driveLostError(failure) : failure;
    throw await discardStagingRoot(descriptor, stagingRoot, reason);
  }
}

/** Null unless both trees hold what the source held when the move began. */
async function proveEqual(move: Move, copyRoot: string): Promise<Proofs | null> {
  const { noun } = move.descriptor;
  const { root: sourceRoot, inventory: expected } = move.source;
  const prove = (root: string, phase: "verifying-copy" | "verifying-source") =>
    proveStorageContent(root, noun, move.begin(phase, expected.storedBytes));

  // The copy comes first, so a mismatch is found without reading the source again.
  const destination = await prove(copyRoot, "verifying-copy");
  if (!inventoriesMatch(destination.snapshot.inventory, expected)) return null;
  // The source is read anew because it could have changed while it was copied; the inventory from
  // the start of the move can't show that.
  const source = await prove(sourceRoot, "verifying-source");
  return inventoriesMatch(source.inventory, destination.inventory) ? { destination, source } : null;
}

async function commitDestination(move: Move, proofs: Proofs) {
  const { descriptor, destination, source } = move;
  // The journal must be durable before switchLocation touches stored paths or settings, or a crash
  // between those two would leave no record of the move.
  if (descriptor.writeJournal) {
    descriptor.writeJournal({
      noun: descriptor.noun,
      base: destination.base,
      sourceRoot: source.root,
      destinationRoot: destination.root,
      inventoryDigest: storageInventoryDigest(proofs.destination.inventory),
    });
    // From here on, a crash is settled at the next start.
    descriptor.syncPersistence();
  }
  await switchLocation(move, () => assertProofsHold(proofs));
}

/** Stored paths first, then the settings. Nothing can come between the last look and their write. */
async function switchLocation({ descriptor, destination, source }: Move, lastLook: () => void) {
  // Stays outside the try, because there is no undo to call until this has succeeded.
  const undo = await descriptor.afterMove?.(destination.root, source.root);
  try {
    lastLook();
    descriptor.commitLocations(destination.base, destination.base);
  } catch (failure) {
    // The settings still name the source here, so stored paths that point to the destination have
    // to be turned back.
    if (undo) await restoreStoredPaths(descriptor, undo, failure);
    throw failure;
  }
  // Outside the try as well: once the settings are written, undoing the stored paths would set the
  // two at odds.
  syncCommittedLocations(descriptor);
}

async function restoreStoredPaths(
  { noun }: StorageLocationDescriptor,
  undo: UndoRewrite,
  failure: unknown,
) {
  try {
    await undo();
  } catch (undoFailure) {
    const message = `The ${noun} storage move could not commit or restore its stored paths.`;
    // Keeps both causes. The error type then stops the callers from removing a copy that stored
    // paths may still point to.
    const both = new AggregateError([failure, undoFailure], message);
    throw new StorageRelocationPersistenceError(noun, both);
  }
}

function assertProofsHold({ destination, source }: Proofs) {
  assertStorageContentProofCurrent(destination);
  assertStorageContentProofCurrent(source);
  assertReadableAndWritable(destination.root);
}

async function syncFoldersAbove(destination: StorageDestination) {
  // Syncing a tree doesn't make its own name durable; that entry belongs to the folder above.
  await syncFolder(dirname(destination.root));
  await syncFolder(boundaryOf(destination));
}

/** A journal that stays is settled at the next start, so this never hides why the move failed. */
function clearJournal(descriptor: StorageLocationDescriptor) {
  try {
    descriptor.writeJournal?.(null);
  } catch (error) {
    reportDiagnosticError(`Clearing the ${descriptor.noun} relocation journal`, error);
  }
}

function retainedCopyMessage({ descriptor, destination, source }: Move) {
  const [now, before] = [destination.root, source.root].map((root) => descriptor.displayPath(root));
  return `${descriptor.cleanupSubject} set to use ${now}. The previous copy remains at ${before}. You can delete that folder manually when you no longer need it.`;
}
