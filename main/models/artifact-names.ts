// Repository ids, commits, digests and file paths all end up in paths of the model store. These
// are the rules that make that safe; lock, manifest and store apply the same ones.

export function isSha256(value: unknown): value is string {
  return typeof value === "string" && /^[0-9a-f]{64}$/.test(value);
}

/** A commit, never a branch or a tag. */
export function isExactRevision(value: unknown): value is string {
  return typeof value === "string" && /^[0-9a-f]{40}$/.test(value);
}

/** "owner/name" */
export function isSafeRepo(value: unknown): value is string {
  return (
    typeof value === "string" &&
    /^[\w.-]+\/[\w.-]+$/.test(value) &&
    value.split("/").every(isPlainName)
  );
}

export function isSafeArtifactPath(value: unknown): value is string {
  return typeof value === "string" && artifactPathSegments(value).every(isPlainName);
}

export function artifactPathSegments(path: string) {
  return path.split(/[/\\]/);
}

/** Names one entry of a folder, and neither the folder itself nor its parent. */
export function isPlainName(name: string) {
  return name !== "" && name !== "." && name !== ".." && !name.includes("/");
}

export function assertSafeSha256(sha256: string) {
  if (!isSha256(sha256)) throw new Error(`Unsafe artifact SHA-256: ${sha256}`);
}

export function assertExactRevision(revision: string) {
  if (!isExactRevision(revision)) {
    throw new Error(`Artifact revision is not an exact commit: ${revision}`);
  }
}

export function assertSafeRepoRelativePath(path: string) {
  if (!isSafeArtifactPath(path)) throw new Error(`Unsafe artifact path: ${path}`);
}

/** The folder that holds a repository's files in a snapshot. */
export function repoSnapshotName(repo: string) {
  if (!isSafeRepo(repo)) throw new Error(`Unsafe snapshot repository: ${repo}`);
  return repo.replace("/", "--");
}
