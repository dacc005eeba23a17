import { readdirSync, rmSync, unlinkSync } from "node:fs";
import type { ModelId } from "../../../shared/models";
import { assertSafeSha256, isPlainName, isSha256 } from "../artifact-names";
import { readManifest, readManifestFile } from "./install-manifest";
import {
  BLOBS_FOLDER,
  DIGESTS_FOLDER,
  INCOMPLETE_SUFFIX,
  SNAPSHOTS_FOLDER,
  type SnapshotGeneration,
  StorePaths,
} from "./store-paths";

// Everything that deletes from the model store. A collection takes every blob that no manifest
// names, which is also what a running install has fetched so far: call none of this beside one.

const SAFE_ETAG = /^[\w.-]{1,128}$/;

/** Removes the model's folder, and the blobs that no other install shares. */
export function removeModelInstall(modelId: ModelId) {
  const paths = new StorePaths();
  const entry = paths.uncheckedEntry(modelId);
  if (paths.look(entry)?.isSymbolicLink()) unlinkSync(entry);
  else removeTree(entry);
  gcUnreferencedBlobs();
}

/** After a commit: removes the model's other generations and what only they needed. */
export function pruneSnapshotGenerations({ modelId, lockDigest }: SnapshotGeneration) {
  assertSafeSha256(lockDigest);
  const paths = new StorePaths();
  for (const name of namesIn(paths, modelId, SNAPSHOTS_FOLDER)) {
    if (name !== lockDigest) removeTree(paths.below(modelId, SNAPSHOTS_FOLDER, name));
  }
  gcUnreferencedBlobs();
}

/** After a failed install: removes its generation, unless the manifest in force names it. */
export function discardUncommittedSnapshotGeneration({ modelId, lockDigest }: SnapshotGeneration) {
  assertSafeSha256(lockDigest);
  const paths = new StorePaths();
  const manifest = readManifest(modelId, paths);
  if (manifest?.version === 2 && manifest.lockDigest === lockDigest) return;
  removeTree(paths.below(modelId, SNAPSHOTS_FOLDER, lockDigest));
}

/**
 * Removes the blobs and partial blobs that no manifest names, and answers their names below the
 * blob store. It stops at its first failure; a manifest that can't be read stops it before it has
 * removed anything.
 */
export function gcUnreferencedBlobs(): string[] {
  const paths = new StorePaths();
  const { digests, etags } = collectReferences(paths);
  const removed: string[] = [];
  const remove = (...names: string[]) => {
    rmSync(paths.below(BLOBS_FOLDER, ...names), { force: true });
    removed.push(names.join("/"));
  };

  for (const name of namesIn(paths, BLOBS_FOLDER, DIGESTS_FOLDER)) {
    const digest = contentName(name);
    if (isSha256(digest) && !digests.has(digest)) remove(DIGESTS_FOLDER, name);
  }
  for (const name of namesIn(paths, BLOBS_FOLDER)) {
    const etag = contentName(name);
    if (name === DIGESTS_FOLDER || !SAFE_ETAG.test(etag) || etags.has(etag)) continue;
    if (!isPlainName(etag)) throw new Error(`Unsafe artifact etag: ${etag}`);
    remove(name);
  }
  return removed;
}

/** Every manifest in a real folder of the root counts, however stale, whichever model it names. */
function collectReferences(paths: StorePaths) {
  const digests = new Set<string>();
  const etags = new Set<string>();
  for (const name of readdirSync(paths.root)) {
    if (name === BLOBS_FOLDER || name.startsWith(".")) continue;
    if (!paths.look(paths.uncheckedEntry(name))?.isDirectory()) continue;
    const manifest = readManifestFile(paths.manifestAbs(name));
    if (manifest?.version === 2) for (const { sha256 } of manifest.artifacts) digests.add(sha256);
    if (manifest?.version === 1) for (const { etag } of manifest.artifacts) etags.add(etag);
  }
  return { digests, etags };
}

function namesIn(paths: StorePaths, ...folderNames: string[]) {
  const folder = paths.below(...folderNames);
  return paths.look(folder) ? readdirSync(folder) : [];
}

/** A blob and its partial file stand or fall together. */
function contentName(fileName: string) {
  const isPartial = fileName.endsWith(INCOMPLETE_SUFFIX);
  return isPartial ? fileName.slice(0, -INCOMPLETE_SUFFIX.length) : fileName;
}

function removeTree(path: string) {
  rmSync(path, { recursive: true, force: true });
}
