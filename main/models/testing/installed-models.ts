/*
 * Builds model installs for tests out of the hub's repositories, with no download. Blobs are
 * written first, then linked into the snapshot, and the manifest comes last, since it's what makes
 * the files an install.
 */
import { writeFileSync } from "node:fs";
import { fileChunks } from "../../../platform/model-hub/file-contents";
import { REPOSITORIES } from "../../../platform/model-hub/repositories";
import type { ModelId } from "../../../shared/models";
import { getModelLockEntry } from "../lock";
import { artifactsOf, type PlannedArtifact } from "../lock-format";
import { buildManifest, manifestText } from "../store/install-manifest";
import { ensureModelDirs, linkSnapshotToBlob } from "../store/store-commit";
import { StorePaths } from "../store/store-paths";

/** Lays the stand-in packages into the test's model store as an install would, in milliseconds. */
export function installModels(...modelIds: ModelId[]) {
  for (const modelId of modelIds) {
    writeFileSync(new StorePaths().manifestAbs(modelId), manifestText(placeModelFiles(modelId)));
  }
}

/** Everything of an install but its commit. Answers the manifest that would commit it. */
export function placeModelFiles(modelId: ModelId) {
  const entry = getModelLockEntry(modelId);
  const manifest = buildManifest({ modelId, lockDigest: entry.lockDigest }, artifactsOf(entry));
  ensureModelDirs(modelId);
  for (const artifact of manifest.artifacts) {
    // Blobs go by digest, so a file that another model has already placed is written again with
    // the same bytes.
    writeFileSync(new StorePaths().blobPathAbs(artifact.sha256), artifactBytes(artifact));
    linkSnapshotToBlob(manifest, artifact);
  }
  return manifest;
}

/**
 * Fails for a repository as well as for a path that the hub lacks, so a lock entry without
 * matching contents is noticed at once.
 */
export function artifactBytes({ repo, path }: PlannedArtifact) {
  const file = REPOSITORIES[repo]?.find((candidate) => candidate.path === path);
  if (!file) throw new Error(`The stand-in hub has no ${repo}/${path}.`);
  return Buffer.concat([...fileChunks(file)]);
}
