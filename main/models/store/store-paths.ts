import { lstatSync, type Stats } from "node:fs";
import { join, sep } from "node:path";
import type { ModelId } from "../../../shared/models";
import { displayPathUnderHome } from "../../storage/relocation/storage-volumes";
import {
  artifactPathSegments,
  assertExactRevision,
  assertSafeRepoRelativePath,
  assertSafeSha256,
  isPlainName,
  repoSnapshotName,
} from "../artifact-names";
import type { PlannedArtifact } from "../lock-format";
import { modelRoot } from "../storage-root";

// The layout of the model store. It outlives updates of the application.
//
//   _blobs/sha256/<sha256>[.incomplete]     each distinct content, once
//   _blobs/<etag>[.incomplete]              the same of version 1 installs
//   <model>/install.json                    the record that commits an install
//   <model>/snapshots/<lock digest>/<owner>--<name>/<commit>/<path>    hard links to the blobs

export const BLOBS_FOLDER = "_blobs";
export const DIGESTS_FOLDER = "sha256";
export const SNAPSHOTS_FOLDER = "snapshots";
export const MANIFEST_FILE = "install.json";
export const INCOMPLETE_SUFFIX = ".incomplete";

/** Which install of which model a snapshot belongs to. */
export interface SnapshotGeneration {
  modelId: ModelId;
  lockDigest: string;
}

/** Created when missing. Fails when its drive is away, and never falls back to another folder. */
export function modelRootAbs() {
  return modelRoot.activeRootAbs();
}

export function modelStoragePathDisplay(modelId: ModelId) {
  return displayPathUnderHome(join(modelRootAbs(), modelId));
}

/**
 * Forms paths in the store, and refuses every one that leads through a symbolic link.
 *
 * It resolves the root once and looks at each entry once, so make one for each operation and don't
 * keep it across an `await`.
 */
export class StorePaths {
  readonly root = modelRootAbs();
  readonly #seen = new Map<string, Stats | undefined>();

  modelDirAbs(modelId: ModelId) {
    return this.below(modelId);
  }

  manifestAbs(modelId: ModelId) {
    return this.below(modelId, MANIFEST_FILE);
  }

  blobsDirAbs() {
    return this.below(BLOBS_FOLDER, DIGESTS_FOLDER);
  }

  blobPathAbs(sha256: string) {
    assertSafeSha256(sha256);
    return this.below(BLOBS_FOLDER, DIGESTS_FOLDER, sha256);
  }

  incompleteBlobPathAbs(sha256: string) {
    assertSafeSha256(sha256);
    return this.below(BLOBS_FOLDER, DIGESTS_FOLDER, sha256 + INCOMPLETE_SUFFIX);
  }

  /** The folder that an engine loads: one repository's files at their own paths. */
  snapshotRevisionRootAbs(generation: SnapshotGeneration, source: ArtifactSource) {
    return this.below(...revisionRootNames(generation, source));
  }

  snapshotFileAbs(generation: SnapshotGeneration, artifact: ArtifactSource & { path: string }) {
    const names = revisionRootNames(generation, artifact);
    assertSafeRepoRelativePath(artifact.path);
    return this.below(...names, ...artifactPathSegments(artifact.path));
  }

  below(...names: string[]) {
    assertPlainNames(names);
    let path = this.root;
    let exists = true;
    for (const name of names) {
      path += sep + name;
      const stats: Stats | undefined = exists ? this.look(path) : undefined;
      if (stats?.isSymbolicLink())
        throw new Error(`Refusing symlinked model storage path: ${path}`);
      exists = stats !== undefined;
    }
    return path;
  }

  /** An entry of the root, which may be a link: the caller must not follow it. */
  uncheckedEntry(name: string) {
    assertPlainNames([name]);
    return join(this.root, name);
  }

  /** What stood at the path when it was first looked at; nothing when it was absent. */
  look(path: string) {
    if (!this.#seen.has(path)) this.#seen.set(path, lstatSync(path, { throwIfNoEntry: false }));
    return this.#seen.get(path);
  }
}

type ArtifactSource = Pick<PlannedArtifact, "repo" | "revision">;

function revisionRootNames(
  { modelId, lockDigest }: SnapshotGeneration,
  { repo, revision }: ArtifactSource,
) {
  assertSafeSha256(lockDigest);
  assertExactRevision(revision);
  return [modelId, SNAPSHOTS_FOLDER, lockDigest, repoSnapshotName(repo), revision];
}

function assertPlainNames(names: string[]) {
  if (!names.every(isPlainName)) throw new Error("Unsafe model storage path component.");
}
