/*
 * Hashes every file of a storage tree and ties the hashes to a snapshot of the tree's metadata.
 * The snapshot comes first, each file is checked against it before and after reading, and a second
 * snapshot at the end must match the first. Later checks compare snapshots again instead of
 * hashing anew, so a proof is good only for as long as they match.
 */
import { createHash } from "node:crypto";
import { fstatSync } from "node:fs";
import { join, resolve } from "node:path";
import { type FileReader, forEachFile, withFileReader } from "../file-streams";
import { StorageLocationError, type StorageNoun } from "./relocation-errors";
import {
  distinctFiles,
  fingerprintOf,
  fingerprintsMatch,
  inventorySnapshot,
  type StorageInventory,
  type StorageInventorySnapshot,
  type StoragePathFingerprint,
  storageInventorySnapshotsMatch,
} from "./storage-inventory";

/** What a tree held, byte for byte, and the means to tell that it still does. */
export interface StorageContentProof {
  root: string;
  noun: StorageNoun;
  /** Every file has its `contentSha256`. */
  inventory: StorageInventory;
  snapshot: StorageInventorySnapshot;
}

/** Reads every file once. It prevents no change by others, but fails on any. */
export async function proveStorageContent(
  root: string,
  noun: StorageNoun,
  onBytes?: (count: number) => void,
): Promise<StorageContentProof> {
  const snapshot = inventorySnapshot(root, noun);
  const fingerprints = new Map(snapshot.fingerprints.map((each) => [each.relativePath, each]));
  const hashes = new Map<number, string>();

  // Names that are hard links to one file share a `hardLinkGroup`. The hash is stored under that
  // group, and so reaches the entries of all its names below.
  await forEachFile(distinctFiles(snapshot.inventory), async (file, buffer) => {
    const expected = fingerprints.get(file.relativePath);
    const path = join(root, file.relativePath);
    const hash = await withFileReader({ path, size: file.size }, buffer, async (reader) =>
      expected ? sha256IfUnchanged(reader, expected, onBytes) : null,
    );
    // Also raised when the snapshot has no fingerprint for the file. `forEachFile` then starts no
    // further files.
    if (hash === null) throw changedError(noun);
    hashes.set(file.hardLinkGroup, hash);
  });

  const entries = snapshot.inventory.entries.map((entry) =>
    entry.kind === "file" ? { ...entry, contentSha256: hashes.get(entry.hardLinkGroup) } : entry,
  );
  const inventory = { ...snapshot.inventory, entries };
  const proof = { root: resolve(root), noun, inventory, snapshot };
  // Catches what the checks per file can't see, such as a file added meanwhile or one changed
  // after its turn.
  assertStorageContentProofCurrent(proof);
  return proof;
}

export function assertStorageContentProofCurrent({ root, noun, snapshot }: StorageContentProof) {
  if (!storageInventorySnapshotsMatch(snapshot, inventorySnapshot(root, noun))) {
    throw changedError(noun);
  }
}

/** A rename of the root keeps every inode and time below it, so the proof still holds there. */
export function rebindStorageContentProofAfterRename(proof: StorageContentProof, newRoot: string) {
  const rebound = { ...proof, root: resolve(newRoot) };
  // Throws unless the tree at the new place matches the old snapshot, so no rebound proof is
  // returned for another tree.
  assertStorageContentProofCurrent(rebound);
  return rebound;
}

async function sha256IfUnchanged(
  { descriptor, nextChunk }: FileReader,
  expected: StoragePathFingerprint,
  onBytes?: (count: number) => void,
): Promise<string | null> {
  const isUnchanged = () => {
    // Asks the open descriptor, not the path, so the file that is checked is the one being read,
    // even if its name has passed to another.
    const stats = fstatSync(descriptor, { bigint: true });
    return fingerprintsMatch(expected, fingerprintOf(expected.relativePath, stats));
  };
  if (!isUnchanged()) return null;

  const hash = createHash("sha256");
  let bytesRead = 0;
  for (let chunk = await nextChunk(); chunk.length > 0; chunk = await nextChunk()) {
    // Must take in the chunk before the next call, which overwrites the same buffer.
    hash.update(chunk);
    bytesRead += chunk.length;
    onBytes?.(chunk.length);
  }
  // Reading 6 bytes of a file that was listed with 10 gives null, as does any change to the
  // fingerprint during the reading.
  return bytesRead === Number(expected.size) && isUnchanged() ? hash.digest("hex") : null;
}

function changedError(noun: StorageNoun) {
  return new StorageLocationError(
    `The ${noun} storage changed while its contents were being verified.`,
    "storage",
  );
}
