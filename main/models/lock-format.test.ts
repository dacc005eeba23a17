/*
 * Builds a minimal valid lock and breaks it in one place at a time, at the level of the entry, the
 * source or the artifact. Each case expects the message of the rule it breaks together with the
 * place, so the order in which the rules are checked matters too. Other tests fix the exact text
 * behind the digest and the shape of the validated copy.
 */
import { createHash } from "node:crypto";
import { expect, it } from "vitest";
import { getModelLockEntry } from "./lock";
import { calculateModelLockDigest, validateLock } from "./lock-format";

const SHA = "a".repeat(64);
const COMMIT = "b".repeat(40);
/**
 * The path holds one backslash and a letter outside ASCII, the characters whose escaping could
 * change the digest.
 */
const ARTIFACT = { path: "dir\\é.bin", size: 0, sha256: SHA };
const SOURCE = { repo: "owner/...", revision: COMMIT, artifacts: [ARTIFACT] };
const LOCK_DIGEST = calculateModelLockDigest({ totalBytes: 0, sources: [SOURCE] });

/**
 * Overrides replace fields at their own level, but the digest stays that of the unchanged lock. A
 * broken field must therefore be caught before the digests are compared.
 */
function lock({ entry = {}, source = {}, artifact = {} }) {
  const sources = [{ ...SOURCE, artifacts: [{ ...ARTIFACT, ...artifact }], ...source }];
  return {
    version: 1,
    models: { m: { lockDigest: LOCK_DIGEST, totalBytes: 0, sources, ...entry } },
  };
}

it("digests the canonical text, which installed manifests depend on", () => {
  // Keys are sorted at each level, there is no white space, the backslash is escaped and the é is
  // not. Any other text would give another digest and make existing installs stale.
  const text = `{"sources":[{"artifacts":[{"path":"dir\\\\é.bin","sha256":"${SHA}","size":0}],"repo":"owner/...","revision":"${COMMIT}"}],"totalBytes":0}`;
  expect(LOCK_DIGEST).toBe(createHash("sha256").update(text).digest("hex"));
});

it("drops unknown fields, and freezes the rest", () => {
  // The extra field is put on all three levels. The digest still matches, because it is calculated
  // from the copy without it.
  const note = { note: "x" };
  const validated = validateLock(lock({ entry: note, source: note, artifact: note }));
  expect(validated).toStrictEqual(lock({}));
  expect(Object.isFrozen(validated.models.m?.sources[0]?.artifacts[0])).toBe(true);
});

it.each([
  [[], "Unsupported model lock version."],
  [{ version: "1", models: {} }, "Unsupported model lock version."],
  [{ version: 1, models: [] }, "Model lock models map is missing."],
  [{ version: 1, models: { m: null } }, "Model lock entry is not an object for m."],
])("refuses the lock %j", (value, message) => {
  expect(() => validateLock(value)).toThrow(message);
});

// In the duplicate case each source is fine alone, so only the check across sources can find it.
// The last case is well formed throughout and fails on the digest alone.
it.each([
  [{ sources: [] }, "entry has no sources"],
  [{ sources: [SOURCE, SOURCE] }, "contains duplicate artifact dir\\é.bin"],
  [{ totalBytes: "0" }, "totalBytes is invalid"],
  [{ lockDigest: "A".repeat(64) }, "digest is invalid"],
  [{ sources: [SOURCE, { ...SOURCE, repo: "a/b" }] }, "digest does not match its contents"],
])("refuses an entry with %j", (entry, rule) => {
  expect(() => validateLock(lock({ entry }))).toThrow(`Model lock ${rule} for m.`);
});

it.each([
  [{ repo: "a/b/c" }, "repository is invalid"],
  [{ repo: "../b" }, "repository is invalid"],
  [{ revision: "main" }, "revision is not an exact commit"],
  [{ artifacts: [] }, "source has no artifacts"],
  [{ artifacts: [ARTIFACT, ARTIFACT] }, "contains duplicate artifact dir\\é.bin"],
])("refuses a source with %j", (source, rule) => {
  expect(() => validateLock(lock({ source }))).toThrow(`Model lock ${rule} at m.sources[0].`);
});

// A backslash is allowed in a path, as the valid artifact shows, but not around "..". 2 ** 53 is
// the first integer beyond the safe range. The LFS oid is compared letter for letter, so upper
// case counts as different.
it.each<readonly [object, string]>([
  [{ path: 1 }, "artifact path is missing"],
  ...["", "/a", "a/", "a//b", "a/./b", "a\\..\\b"].map(
    (path) => [{ path }, "has an unsafe artifact path"] as const,
  ),
  ...[-1, 0.5, 2 ** 53, "1"].map((size) => [{ size }, "artifact size is invalid"] as const),
  [{ sha256: SHA.toUpperCase() }, "artifact SHA-256 is invalid"],
  [{ oid: null }, "artifact oid is invalid"],
  [{ lfsOid: SHA.toUpperCase() }, "LFS oid does not match SHA-256"],
])("refuses an artifact with %j", (artifact, rule) => {
  expect(() => validateLock(lock({ artifact }))).toThrow(
    `Model lock ${rule} at m.sources[0].artifacts[0].`,
  );
});

// Plain objects inherit a property of this name, so a bare lookup would find a function instead of
// nothing.
it("finds only the lock's own keys", () => {
  expect(() => getModelLockEntry("constructor")).toThrow(
    "Model lock has no entry for constructor.",
  );
});
