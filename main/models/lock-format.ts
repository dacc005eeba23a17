/*
 * Defines the shape of the model lock and turns unknown input into a checked one. Validation goes
 * down from lock to entry to source to artifact and builds new objects on the way up, so what
 * comes out shares no objects with the input. The sizes and the digest of an entry are then
 * recalculated from these copies and compared with what the lock claims. The small helpers for
 * listing, naming and adding up files serve both this check and the install.
 */
import { createHash } from "node:crypto";
import { isIntegerBetween, isRecord } from "../../shared/guards";
import { canonicalJson } from "../frame/canonical-json";
import { isExactRevision, isSafeArtifactPath, isSafeRepo, isSha256 } from "./artifact-names";

export const MODEL_LOCK_VERSION = 1;

/** Pins every model of the catalog to exact commits, files, sizes and digests. */
export interface ModelLock {
  readonly version: typeof MODEL_LOCK_VERSION;
  readonly models: Readonly<Record<string, ModelLockEntry>>;
}

export interface ModelLockEntry {
  /** Changes with any change of the package, which makes existing installs stale. */
  readonly lockDigest: string;
  /**
   * Has to equal the sum of the artifact sizes, or the lock is refused.
   */
  readonly totalBytes: number;
  readonly sources: readonly ModelLockSource[];
}

export interface ModelLockSource {
  readonly repo: string;
  readonly revision: string;
  readonly artifacts: readonly ModelLockArtifact[];
}

export interface ModelLockArtifact {
  readonly path: string;
  /**
   * Whole bytes; zero is allowed, for an empty file.
   */
  readonly size: number;
  readonly sha256: string;
  readonly oid?: string;
  /**
   * When present it is the same text as `sha256`.
   */
  readonly lfsOid?: string;
}

/** One file of a package together with where it comes from. */
export interface PlannedArtifact extends ModelLockArtifact {
  readonly repo: string;
  readonly revision: string;
}

/**
 * Keeps the order of the lock and answers a new array of new objects, so a caller may sort it in
 * place although the lock itself is frozen.
 */
export function artifactsOf({ sources }: Pick<ModelLockEntry, "sources">): PlannedArtifact[] {
  return sources.flatMap(({ repo, revision, artifacts }) =>
    artifacts.map((artifact) => ({ repo, revision, ...artifact })),
  );
}

/** What tells one file of a package from the others. */
export function artifactKey({ repo, revision, path }: PlannedArtifact) {
  // The NUL separators keep the three parts from running into each other, so different files can't
  // end up with the same key.
  return `${repo}\0${revision}\0${path}`;
}

export function totalSize(artifacts: readonly { size: number }[]) {
  return artifacts.reduce((sum, { size }) => sum + size, 0);
}

/**
 * The digest can't cover itself, so it is left out of the type. Everything else in the entry
 * counts, including the order of sources and artifacts, so merely reordering them changes the
 * result.
 */
export function calculateModelLockDigest({
  totalBytes,
  sources,
}: Omit<ModelLockEntry, "lockDigest">) {
  return createHash("sha256").update(canonicalJson({ totalBytes, sources })).digest("hex");
}

/** Answers a frozen copy that holds only the known fields, or fails with the first broken rule. */
export function validateLock(value: unknown): ModelLock {
  // The comparison is strict, so a version written as the string "1" is refused. An array has no
  // version and ends here too.
  if (!isRecord(value) || value.version !== MODEL_LOCK_VERSION) {
    throw new Error("Unsupported model lock version.");
  }
  if (!isRecord(value.models)) throw new Error("Model lock models map is missing.");
  const entries = Object.entries(value.models).map(([id, entry]) => [id, validateEntry(entry, id)]);
  return deepFreeze({ version: MODEL_LOCK_VERSION, models: Object.fromEntries(entries) });
}

function validateEntry(value: unknown, modelId: string): ModelLockEntry {
  const broken = (rule: string) => new Error(`Model lock ${rule} for ${modelId}.`);
  if (!isRecord(value)) throw broken("entry is not an object");
  if (!isFilledList(value.sources)) throw broken("entry has no sources");
  const sources = value.sources.map((source, index) =>
    validateSource(source, `${modelId}.sources[${index}]`),
  );

  // Each source has already refused repeated paths of its own. This finds the same file listed by
  // two sources with equal repository and revision; equal paths in different repositories are
  // fine.
  const artifacts = artifactsOf({ sources });
  const keys = new Set<string>();
  for (const artifact of artifacts) {
    if (keys.has(artifactKey(artifact))) {
      throw broken(`contains duplicate artifact ${artifact.path}`);
    }
    keys.add(artifactKey(artifact));
  }

  const { lockDigest } = value;
  const totalBytes = totalSize(artifacts);
  // Compared strictly with the sum, so a number written as a string fails here and needs no check
  // of its own.
  if (value.totalBytes !== totalBytes) throw broken("totalBytes is invalid");
  if (!isSha256(lockDigest)) throw broken("digest is invalid");
  // Comes last because it needs checked copies. Unknown fields are gone by now, so they can't
  // affect the digest, while a changed size, path or revision does.
  if (calculateModelLockDigest({ totalBytes, sources }) !== lockDigest) {
    throw broken("digest does not match its contents");
  }
  return { lockDigest, totalBytes, sources };
}

function validateSource(value: unknown, context: string): ModelLockSource {
  const broken = (rule: string) => new Error(`Model lock ${rule} at ${context}.`);
  if (!isRecord(value)) throw broken("source is not an object");
  const { repo, revision } = value;
  if (!isSafeRepo(repo)) throw broken("repository is invalid");
  if (!isExactRevision(revision)) throw broken("revision is not an exact commit");
  if (!isFilledList(value.artifacts)) throw broken("source has no artifacts");

  // Within one source repository and revision are the same, so the path alone tells files apart.
  const paths = new Set<string>();
  const artifacts = value.artifacts.map((item, index) => {
    const artifact = validateArtifact(item, `${context}.artifacts[${index}]`);
    if (paths.has(artifact.path)) throw broken(`contains duplicate artifact ${artifact.path}`);
    paths.add(artifact.path);
    return artifact;
  });
  return { repo, revision, artifacts };
}

function validateArtifact(value: unknown, context: string): ModelLockArtifact {
  const broken = (rule: string) => new Error(`Model lock ${rule} at ${context}.`);
  if (!isRecord(value)) throw broken("artifact is not an object");
  const { path, size, sha256, oid, lfsOid } = value;
  if (typeof path !== "string") throw broken("artifact path is missing");
  if (!isSafeArtifactPath(path)) throw broken("has an unsafe artifact path");
  if (!isIntegerBetween(size, 0)) throw broken("artifact size is invalid");
  if (!isSha256(sha256)) throw broken("artifact SHA-256 is invalid");
  if (oid !== undefined && typeof oid !== "string") throw broken("artifact oid is invalid");
  // An exact comparison is enough: `sha256` has just passed its own check, so an equal value has
  // the right form as well.
  if (lfsOid !== undefined && lfsOid !== sha256) throw broken("LFS oid does not match SHA-256");
  // Spreading `false` adds nothing, so an optional field that is absent gets no key at all, not
  // one holding undefined. `lfsOid` is written from `sha256`, which is equal here and already
  // known to be a string.
  return {
    path,
    size,
    sha256,
    ...(oid !== undefined && { oid }),
    ...(lfsOid !== undefined && { lfsOid: sha256 }),
  };
}

function isFilledList(value: unknown): value is unknown[] {
  return Array.isArray(value) && value.length > 0;
}

/**
 * Freezes the children before their parent. A primitive ends the recursion, since `Object.freeze`
 * hands it back unchanged. A cycle would never end, but the validated copy is a plain tree.
 */
function deepFreeze<T>(value: T): T {
  if (typeof value === "object" && value !== null) Object.values(value).forEach(deepFreeze);
  return Object.freeze(value);
}
