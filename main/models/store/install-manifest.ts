import { readFileSync } from "node:fs";
import { isRecord } from "../../../shared/guards";
import type { ModelId } from "../../../shared/models";
import { hasErrorCode } from "../../frame/error-codes";
import { isExactRevision, isSafeArtifactPath, isSafeRepo, isSha256 } from "../artifact-names";
import {
  artifactKey,
  artifactsOf,
  MODEL_LOCK_VERSION,
  type ModelLockEntry,
  type PlannedArtifact,
  totalSize,
} from "../lock-format";
import { type SnapshotGeneration, StorePaths } from "./store-paths";

/** What a model's `install.json` holds. */
export type ModelInstallManifest = CurrentManifest | LegacyManifest;

export interface CurrentManifest extends ManifestBase {
  version: 2;
  lockVersion: typeof MODEL_LOCK_VERSION;
  lockDigest: string;
  artifacts: PlannedArtifact[];
}

/** Written by earlier builds. It reads as stale, and protects its blobs until it is replaced. */
interface LegacyManifest extends ManifestBase {
  version: 1;
  artifacts: { repo: string; revision: string; path: string; etag: string; size: number }[];
}

interface ManifestBase {
  modelId: ModelId;
  installedAt: string;
  totalBytes: number;
}

const PINNED_FIELDS = ["size", "sha256", "oid", "lfsOid"] as const;

export function buildManifest(
  { modelId, lockDigest }: SnapshotGeneration,
  artifacts: readonly PlannedArtifact[],
): CurrentManifest {
  return {
    modelId,
    version: 2,
    lockVersion: MODEL_LOCK_VERSION,
    lockDigest,
    installedAt: new Date().toISOString(),
    artifacts: artifacts.map(({ repo, revision, path, size, oid, lfsOid, sha256 }) => ({
      repo,
      revision,
      path,
      size,
      oid,
      lfsOid,
      sha256,
    })),
    totalBytes: totalSize(artifacts),
  };
}

export function manifestText(manifest: CurrentManifest) {
  return `${JSON.stringify(manifest, null, 2)}\n`;
}

/** The model's own manifest. One that names another model counts as none. */
export function readManifest(modelId: ModelId, paths = new StorePaths()) {
  const manifest = readManifestFile(paths.manifestAbs(modelId));
  return manifest?.modelId === modelId ? manifest : null;
}

/**
 * Null only for a missing file or invalid content. A file that can't be read just now is an error:
 * taking it for "no manifest" would let the next collection delete that model's files.
 */
export function readManifestFile(path: string): ModelInstallManifest | null {
  try {
    const value: unknown = JSON.parse(readFileSync(path, "utf8"));
    return isManifest(value) ? value : null;
  } catch (error) {
    if (error instanceof SyntaxError || hasErrorCode(error, "ENOENT")) return null;
    throw error;
  }
}

export function manifestMatchesLock(manifest: CurrentManifest, entry: ModelLockEntry) {
  if (manifest.lockDigest !== entry.lockDigest || manifest.totalBytes !== entry.totalBytes) {
    return false;
  }
  const listed = new Map(manifest.artifacts.map((artifact) => [artifactKey(artifact), artifact]));
  const locked = artifactsOf(entry);
  return (
    manifest.artifacts.length === locked.length &&
    locked.every((artifact) => {
      const found = listed.get(artifactKey(artifact));
      return PINNED_FIELDS.every((field) => found?.[field] === artifact[field]);
    })
  );
}

function isManifest(value: unknown): value is ModelInstallManifest {
  if (
    !isRecord(value) ||
    typeof value.modelId !== "string" ||
    typeof value.installedAt !== "string" ||
    !Number.isSafeInteger(value.totalBytes) ||
    !Array.isArray(value.artifacts)
  ) {
    return false;
  }
  if (value.version === 1) return value.artifacts.every(isLegacyArtifact);
  return (
    value.version === 2 &&
    value.lockVersion === MODEL_LOCK_VERSION &&
    isSha256(value.lockDigest) &&
    value.artifacts.every(isArtifact)
  );
}

function isArtifact(value: unknown) {
  return (
    isRecord(value) &&
    isSafeRepo(value.repo) &&
    isExactRevision(value.revision) &&
    isSafeArtifactPath(value.path) &&
    isSha256(value.sha256) &&
    Number.isSafeInteger(value.size)
  );
}

function isLegacyArtifact(value: unknown) {
  return (
    isRecord(value) &&
    ["repo", "revision", "path", "etag"].every((field) => typeof value[field] === "string") &&
    Number.isSafeInteger(value.size)
  );
}
