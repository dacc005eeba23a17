import { errorMessage } from "../../../shared/errors";
import type { ModelId } from "../../../shared/models";
import { findModelLockEntry } from "../lock";
import { ModelStorageUnavailableError } from "../storage-root";
import {
  type CurrentManifest,
  type ModelInstallManifest,
  manifestMatchesLock,
  readManifest,
} from "./install-manifest";
import { StorePaths } from "./store-paths";

// What the model store holds, read from disk at the moment of asking. `store-commit` adds to the
// store and `store-cleanup` takes away from it.

type ModelInstallState =
  | { status: "missing"; manifest: null; reason: null }
  | { status: "stale"; manifest: ModelInstallManifest | null; reason: string }
  | { status: "installed"; manifest: CurrentManifest; reason: null };

/** Pages poll the state, so each model's read error is logged only once. */
const unreadableModels = new Set<ModelId>();

export function isModelInstalled(modelId: ModelId) {
  return getModelInstallState(modelId).status === "installed";
}

/** Compares sizes and hashes nothing. Fails only when the model drive can't be reached. */
export function getModelInstallState(modelId: ModelId): ModelInstallState {
  try {
    return resolveModelInstallState(modelId);
  } catch (error) {
    if (error instanceof ModelStorageUnavailableError) throw error;
    if (!unreadableModels.has(modelId)) {
      unreadableModels.add(modelId);
      console.warn(
        `[models] Could not read the install state of ${modelId}; reporting it as stale. ${errorMessage(error)}`,
      );
    }
    return stale(null, "This model's files could not be read. Reinstall it to repair the install.");
  }
}

/**
 * The folder from which an engine loads the model. It changes when the model is reinstalled under
 * another lock. Name the repository for a model that has several.
 */
export function modelRevisionRootAbs(modelId: ModelId, repo?: string) {
  const { status, manifest } = getModelInstallState(modelId);
  if (status !== "installed") {
    throw new Error(`Model ${modelId} does not have a current installed revision.`);
  }
  const artifacts = manifest.artifacts.filter((artifact) => !repo || artifact.repo === repo);
  const paths = new StorePaths();
  const [root, ...others] = new Set(
    artifacts.map((artifact) => paths.snapshotRevisionRootAbs(manifest, artifact)),
  );
  if (root === undefined || others.length > 0) {
    const ofRepo = repo ? ` for ${repo}` : "";
    throw new Error(`Model ${modelId} does not have exactly one installed revision${ofRepo}.`);
  }
  if (!paths.look(root)) throw new Error(`Installed revision root is missing for ${modelId}.`);
  return root;
}

export function modelStorageExists(modelId: ModelId, paths = new StorePaths()) {
  return paths.look(paths.modelDirAbs(modelId)) !== undefined;
}

function resolveModelInstallState(modelId: ModelId): ModelInstallState {
  const paths = new StorePaths();
  if (!modelStorageExists(modelId, paths)) {
    return { status: "missing", manifest: null, reason: null };
  }
  const manifest = readManifest(modelId, paths);
  if (!manifest) {
    return stale(null, "Model storage is incomplete or its install manifest is invalid.");
  }
  if (manifest.version === 1) {
    return stale(manifest, "This install uses legacy manifest v1 and must be reinstalled.");
  }
  const entry = findModelLockEntry(modelId);
  if (!entry) {
    return stale(manifest, "This model is no longer present in the checked-in model lock.");
  }
  if (!manifestMatchesLock(manifest, entry)) {
    return stale(manifest, "The installed artifacts do not match the current model lock.");
  }
  const isWhole = manifest.artifacts.every(
    (artifact) =>
      paths.look(paths.blobPathAbs(artifact.sha256))?.size === artifact.size &&
      paths.look(paths.snapshotFileAbs(manifest, artifact))?.size === artifact.size,
  );
  if (!isWhole) return stale(manifest, "The model install is incomplete or damaged.");
  return { status: "installed", manifest, reason: null };
}

function stale(manifest: ModelInstallManifest | null, reason: string): ModelInstallState {
  return { status: "stale", manifest, reason };
}
