import { randomUUID } from "node:crypto";
import { lstatSync, mkdirSync, renameSync, rmdirSync, rmSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { reportDiagnosticError } from "../../frame/diagnostics";
import { unlessAbsent } from "../../frame/storage-errors";
import { safeAbsolutePathInside } from "../safe-paths";
import {
  assertStorageContentProofCurrent,
  rebindStorageContentProofAfterRename,
  type StorageContentProof,
} from "./content-proof";
import { assertEmptyDestination, type StorageDestination } from "./destination-plan";
import { StorageLocationError, storageRelocationFailureMessage } from "./relocation-errors";
import type { StorageLocationDescriptor } from "./storage-descriptor";
import { FINDER_FILE_NAME } from "./storage-inventory";
import { removeStorageTree } from "./storage-trees";

/** Makes the hidden folder beside the destination root in which a copy grows. */
export async function createStagingRoot(
  { noun, stagingPrefix }: StorageLocationDescriptor,
  destination: StorageDestination,
): Promise<string> {
  const boundary = boundaryOf(destination);
  const parent = safeAbsolutePathInside(boundary, dirname(destination.root));
  mkdirSync(parent, { recursive: true, mode: 0o700 });
  assertEmptyDestination(destination.root, noun);

  const stagingRoot = safeAbsolutePathInside(boundary, join(parent, stagingPrefix + randomUUID()));
  mkdirSync(stagingRoot, 0o700);
  return stagingRoot;
}

/** The folder that a move into this destination never leaves. */
export function boundaryOf({ base, root }: StorageDestination) {
  return base ?? dirname(dirname(root));
}

/** Takes the place of an empty root. Anything that was put there meanwhile fails this. */
export function renameIntoPlace(stagingRoot: string, root: string) {
  rmSync(join(root, FINDER_FILE_NAME), { force: true });
  unlessAbsent(() => rmdirSync(root));
  renameSync(stagingRoot, root);
}

/** Removes the copy of a failed move. Answers the failure to raise, which names a copy that stays. */
export async function discardStagingRoot(
  descriptor: StorageLocationDescriptor,
  stagingRoot: string,
  failure: unknown,
): Promise<unknown> {
  try {
    // On a drive that is gone the removal would find nothing, and call that a success.
    lstatSync(dirname(stagingRoot));
    await removeStorageTree(stagingRoot);
    return failure;
  } catch (removalFailure) {
    return new StorageLocationError(
      `${storageRelocationFailureMessage(failure)} The incomplete copy remains at ${descriptor.displayPath(stagingRoot)}. Remove it before retrying.`,
      "storage",
      { cause: new AggregateError([failure, removalFailure]) },
    );
  }
}

/**
 * Takes back a copy that was renamed into place but not committed. Only a tree that is provably
 * still that copy is removed; anything else stays, and is logged.
 */
export async function withdrawCopy(
  proof: StorageContentProof,
  stagingRoot: string,
  { rename = renameSync } = {},
) {
  try {
    assertStorageContentProofCurrent(proof);
    rename(proof.root, stagingRoot);
    try {
      rebindStorageContentProofAfterRename(proof, stagingRoot);
    } catch (change) {
      putBack(proof, stagingRoot);
      throw change;
    }
    await removeStorageTree(stagingRoot);
  } catch (error) {
    const scope = `Preserving an unverified ${proof.noun} relocation destination after rollback`;
    reportDiagnosticError(scope, error);
  }
}

function putBack({ root, noun }: StorageContentProof, stagingRoot: string) {
  const retained = (reason: string, cause?: unknown) =>
    new Error(`The unverified ${noun} destination was retained at ${stagingRoot}${reason}.`, {
      cause,
    });

  let isOccupied: boolean;
  try {
    isOccupied = unlessAbsent(() => lstatSync(root)) !== null;
  } catch (error) {
    throw retained(` because ${root} could not be checked safely`, error);
  }
  if (isOccupied) throw retained(` because ${root} is occupied`);
  try {
    renameSync(stagingRoot, root);
  } catch (error) {
    throw retained("", error);
  }
}

/** What killed moves of this store have left. Those of another store have another prefix. */
export async function removeAbandonedStagingRoots(
  { stagingPrefix: prefix }: StorageLocationDescriptor,
  destination: StorageDestination,
) {
  const boundary = boundaryOf(destination);
  const parent = safeAbsolutePathInside(boundary, dirname(destination.root));
  for (const entry of await readdir(parent, { withFileTypes: true }).catch(() => [])) {
    if (!entry.isDirectory() || !entry.name.startsWith(prefix)) continue;
    const abandoned = safeAbsolutePathInside(boundary, join(parent, entry.name));
    try {
      await removeStorageTree(abandoned);
    } catch (cause) {
      reportDiagnosticError("Removing an abandoned storage copy", cause);
      throw new StorageLocationError(
        `Could not remove the incomplete copy at ${abandoned}. Remove it before retrying the move.`,
        "storage",
        { cause },
      );
    }
  }
}
