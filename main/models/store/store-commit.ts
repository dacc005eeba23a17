import { constants, linkSync, lstatSync, mkdirSync, rmSync } from "node:fs";
import { lstat, open, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import type { ModelId } from "../../../shared/models";
import { moveDurably } from "../../storage/durable-files";
import { isSameFile } from "../../storage/safe-paths";
import { getModelLockEntry } from "../lock";
import type { PlannedArtifact } from "../lock-format";
import { type CurrentManifest, manifestMatchesLock, manifestText } from "./install-manifest";
import { MANIFEST_FILE, type SnapshotGeneration, StorePaths } from "./store-paths";

const { O_DIRECTORY, O_NOFOLLOW, O_RDONLY } = constants;

export function ensureModelDirs(modelId: ModelId) {
  const paths = new StorePaths();
  for (const folder of [paths.modelDirAbs(modelId), paths.blobsDirAbs()]) {
    mkdirSync(folder, { recursive: true });
  }
}

/** Makes the artifact's place in the snapshot a hard link to its blob, which must exist. */
export function linkSnapshotToBlob(generation: SnapshotGeneration, artifact: PlannedArtifact) {
  const paths = new StorePaths();
  const blob = paths.blobPathAbs(artifact.sha256);
  const path = paths.snapshotFileAbs(generation, artifact);
  const present = lstatSync(path, { bigint: true, throwIfNoEntry: false });
  // A reinstall works in the committed snapshot, so a link that is right must not go for a moment.
  if (present && isSameFile(present, lstatSync(blob, { bigint: true }))) return;
  mkdirSync(dirname(path), { recursive: true });
  rmSync(path, { recursive: true, force: true });
  linkSync(blob, path);
}

/**
 * Commits an install: first every byte and every name reaches the disk, then one rename puts the
 * manifest in force. Cut off anywhere, the store holds the old install or the new one.
 */
export async function writeManifestAtomic(
  modelId: ModelId,
  manifest: CurrentManifest,
  signal?: AbortSignal,
) {
  if (!manifestMatchesLock(manifest, getModelLockEntry(modelId)) || manifest.modelId !== modelId) {
    throw new Error(`Refusing to write a manifest that does not match the lock for ${modelId}.`);
  }
  ensureModelDirs(modelId);
  await syncInstallArtifacts(manifest, signal);
  signal?.throwIfAborted();

  const paths = new StorePaths();
  const path = paths.manifestAbs(modelId);
  const nextPath = paths.below(modelId, `${MANIFEST_FILE}.tmp`);
  await writeFile(nextPath, manifestText(manifest));
  await moveDurably(nextPath, path);
}

async function syncInstallArtifacts(manifest: CurrentManifest, signal?: AbortSignal) {
  const syncedBlobs = new Set<string>();
  const folders = new Set<string>();
  for (const artifact of manifest.artifacts) {
    signal?.throwIfAborted();
    const paths = new StorePaths();
    const blobPath = paths.blobPathAbs(artifact.sha256);
    const snapshotPath = paths.snapshotFileAbs(manifest, artifact);
    const blob = await open(blobPath, O_RDONLY | O_NOFOLLOW);
    try {
      const stats = await blob.stat({ bigint: true });
      const isLinked = isSameFile(stats, await lstat(snapshotPath, { bigint: true }));
      if (!isLinked || !stats.isFile() || stats.size !== BigInt(artifact.size)) {
        throw new Error(`Cannot commit an incomplete model artifact: ${artifact.path}`);
      }
      if (!syncedBlobs.has(blobPath)) await blob.sync();
      syncedBlobs.add(blobPath);
    } finally {
      await blob.close();
    }
    // "Tolmira" and "Models" may be as new as the install, so their names are synced too.
    const storageBase = dirname(dirname(paths.root));
    for (const file of [blobPath, snapshotPath]) {
      for (const folder of foldersAbove(file, storageBase)) folders.add(folder);
    }
  }

  for (const path of [...folders].sort((a, b) => b.length - a.length)) {
    signal?.throwIfAborted();
    const folder = await open(path, O_RDONLY | O_DIRECTORY | O_NOFOLLOW);
    await folder.sync().finally(() => folder.close());
  }
}

function foldersAbove(path: string, top: string): string[] {
  const folder = dirname(path);
  return folder === top ? [folder] : [folder, ...foldersAbove(folder, top)];
}
