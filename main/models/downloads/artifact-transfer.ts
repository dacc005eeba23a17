import { createHash } from "node:crypto";
import { createWriteStream } from "node:fs";
import { open, rename, rm, stat, writeFile } from "node:fs/promises";
import { pipeline } from "node:stream/promises";
import type { ModelDownloadActivity } from "../../../shared/models";
import { hasErrorCode } from "../../frame/error-codes";
import type { PlannedArtifact } from "../lock-format";
import { linkSnapshotToBlob } from "../store/store-commit";
import { type SnapshotGeneration, StorePaths } from "../store/store-paths";
import { DownloadError, throwIfCancelled } from "./download-error";
import { type HubAccess, type HubFile, openHubFile, RangeIgnoredError } from "./hub-client";

interface ArtifactTransfer {
  generation: SnapshotGeneration;
  hub: HubAccess;
  signal: AbortSignal;
  /** Hears how many bytes of this file are in place. */
  onProgress(bytes: number): void;
  onActivity(activity: ModelDownloadActivity): void;
}

/** 64 KiB hashes clearly slower, and with megabytes other requests notice the wait. */
const HASH_PIECE_BYTES = 256 * 1024;
/** Lets the network go on while the disk writes. */
const WRITE_BUFFER_BYTES = 1024 * 1024;

/**
 * Brings one locked file into the blob store and the snapshot, and fetches only what isn't there.
 * A file gets a blob's name only once it is verified.
 */
export async function downloadArtifact(artifact: PlannedArtifact, transfer: ArtifactTransfer) {
  const paths = new StorePaths();
  const blobPath = paths.blobPathAbs(artifact.sha256);
  const partialPath = paths.incompleteBlobPathAbs(artifact.sha256);

  transfer.onActivity("verifying");
  if (!(await fileMatchesArtifact(blobPath, artifact, transfer.signal))) {
    await rm(blobPath, { force: true });
    await completePartialFile(partialPath, artifact, transfer);
    await rename(partialPath, blobPath);
  }
  linkSnapshotToBlob(transfer.generation, artifact);
  transfer.onProgress(artifact.size);
}

async function completePartialFile(
  partialPath: string,
  artifact: PlannedArtifact,
  transfer: ArtifactTransfer,
) {
  const { signal, onProgress, onActivity } = transfer;
  const { repo, path, size, sha256 } = artifact;
  const discard = () => rm(partialPath, { force: true });

  // The Hub would refuse the request for an empty file; this way it is whole without one.
  await writeFile(partialPath, "", { flag: size === 0 ? "w" : "a" });
  let heldBytes = (await stat(partialPath)).size;
  if (heldBytes <= size) onProgress(heldBytes);
  if (heldBytes >= size) {
    if (await fileMatchesArtifact(partialPath, artifact, signal)) return;
    await discard();
    heldBytes = 0;
    onProgress(0);
  }

  onActivity("connecting");
  const remote = await openHubFile(artifact, transfer.hub, signal);
  if (!remote) throw new DownloadError(`Hub returned no content for ${repo}/${path}.`, "hub");
  if (remote.size !== size) {
    await discard();
    throw mismatch(`Size mismatch for ${path}: lock ${size}, Hub ${remote.size}.`);
  }

  onActivity("downloading");
  try {
    await appendRemainder(remote, partialPath, heldBytes, (bytes) => {
      // A hub that sends on and on would fill the drive.
      if (bytes > size) throw lengthMismatch(artifact, bytes);
      onProgress(bytes);
    });
  } catch (error) {
    // Kept, it would make every later attempt ask for a remainder again.
    if (error instanceof RangeIgnoredError) await discard();
    throw error;
  }
  throwIfCancelled(signal);

  onActivity("verifying");
  const length = (await stat(partialPath)).size;
  if (length !== size) throw lengthMismatch(artifact, length);
  const digest = await fileSha256(partialPath, signal);
  if (digest !== sha256) {
    await discard();
    throw mismatch(`SHA-256 mismatch for ${path}: expected ${sha256}, got ${digest}.`);
  }
}

async function appendRemainder(
  remote: HubFile,
  partialPath: string,
  heldBytes: number,
  onProgress: (bytes: number) => void,
) {
  async function* counted() {
    let bytes = heldBytes;
    for await (const chunk of remote.readFrom(heldBytes)) {
      bytes += chunk.byteLength;
      onProgress(bytes);
      yield chunk;
    }
  }
  const file = createWriteStream(partialPath, { flags: "a", highWaterMark: WRITE_BUFFER_BYTES });
  const closed = new Promise<void>((resolve) => file.once("close", resolve));
  // A failed pipeline doesn't wait for its file, and a late open would outlive the job's clean-up.
  await pipeline(counted, file).finally(() => closed);
}

async function fileMatchesArtifact(path: string, artifact: PlannedArtifact, signal: AbortSignal) {
  try {
    const { size } = await stat(path);
    return size === artifact.size && (await fileSha256(path, signal)) === artifact.sha256;
  } catch (error) {
    if (hasErrorCode(error, "ENOENT")) return false;
    throw error;
  }
}

async function fileSha256(path: string, signal: AbortSignal) {
  const hash = createHash("sha256");
  const piece = Buffer.allocUnsafe(HASH_PIECE_BYTES);
  const file = await open(path, "r");
  try {
    for (;;) {
      throwIfCancelled(signal);
      const { bytesRead } = await file.read(piece, 0, piece.length, null);
      if (bytesRead === 0) return hash.digest("hex");
      hash.update(piece.subarray(0, bytesRead));
    }
  } finally {
    await file.close();
  }
}

function lengthMismatch({ path, size }: PlannedArtifact, length: number) {
  return mismatch(`Size mismatch for ${path}: expected ${size}, got ${length}.`);
}

function mismatch(message: string) {
  return new DownloadError(message, "validation");
}
