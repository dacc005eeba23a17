import { createHash } from "node:crypto";
import { existsSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { inspect } from "node:util";
import { beforeEach, expect, it } from "vitest";
import type { HubFault, ModelHub } from "../../../platform/model-hub/hub";
import { privateDataHome } from "../../storage/testing/private-data-home";
import { ensureModelDirs } from "../store/store-commit";
import { StorePaths } from "../store/store-paths";
import { artifactBytes } from "../testing/installed-models";
import { lockedArtifact, MUSIC } from "../testing/store-contents";
import { startTestHub } from "../testing/test-hub";
import { downloadArtifact } from "./artifact-transfer";

const DENIED = "Hugging Face denied model access.";
const generation = { modelId: MUSIC, lockDigest: "c".repeat(64) };
const dit = lockedArtifact(MUSIC, "dit");
const bytes = artifactBytes(dit);
const garbage = Buffer.alloc(dit.size);
const partialPath = () => new StorePaths().incompleteBlobPathAbs(dit.sha256);
const blobPath = () => new StorePaths().blobPathAbs(dit.sha256);

let hub: ModelHub;

beforeEach(async () => {
  await privateDataHome();
  hub = await startTestHub();
  ensureModelDirs(MUSIC);
});

async function download({ artifact = dit, request = fetch } = {}) {
  const progress: number[] = [];
  await downloadArtifact(artifact, {
    generation,
    hub: { accessToken: undefined, fetch: request },
    signal: new AbortController().signal,
    onProgress: (count) => progress.push(count),
    onActivity() {},
  });
  return { progress, file: readFileSync(new StorePaths().snapshotFileAbs(generation, artifact)) };
}

it.each([
  { found: "nothing", ranges: [undefined], from: 0 },
  { found: "the blob", blob: bytes, ranges: [], from: dit.size },
  { found: "a damaged blob", blob: garbage, ranges: [undefined], from: 0 },
  { found: "a whole partial file", partial: bytes, ranges: [], from: dit.size },
  {
    found: "a whole but wrong partial file",
    partial: garbage,
    ranges: [undefined],
    from: dit.size,
  },
  {
    found: "too long a partial file",
    partial: Buffer.alloc(dit.size + 1),
    ranges: [undefined],
    from: 0,
  },
  {
    found: "the beginning",
    partial: bytes.subarray(0, 1001),
    ranges: [`bytes=1001-${dit.size - 1}`],
    from: 1001,
  },
])("finding $found, fetches only what is missing", async ({ blob, partial, ranges, from }) => {
  if (blob) writeFileSync(blobPath(), blob);
  if (partial) writeFileSync(partialPath(), partial);

  const { progress, file } = await download();

  expect(file.equals(bytes)).toBe(true);
  expect(hub.downloads.map((request) => request.range)).toEqual(ranges);
  expect([progress[0], progress.at(-1)]).toEqual([from, dit.size]);
  expect(existsSync(partialPath())).toBe(false);
});

it("makes an empty file without a request", async () => {
  const empty = { ...dit, size: 0, sha256: createHash("sha256").digest("hex") };
  expect((await download({ artifact: empty })).file).toHaveLength(0);
  expect(hub.requests).toEqual([]);
});

it.each<[HubFault, string, string | undefined, boolean]>([
  [{ refuse: 401 }, DENIED, "auth", true],
  [{ refuseBytes: 403 }, DENIED, "auth", true],
  [{ refuseBytes: 503 }, "Hugging Face isn’t working at the moment.", "hub", true],
  [{ refuse: 429 }, "Hugging Face has had too many requests.", "hub", true],
  [{ loginPage: true }, "Your network wants you to sign in.", "hub", true],
  [{ missing: true }, `Hub returned no content for ${dit.repo}/${dit.path}.`, "hub", true],
  [{ cutAfterBytes: 10 }, "Hugging Face can’t be reached.", "hub", true],
  [{ ignoreRange: true }, `The Hub could not resume ${dit.path}.`, "hub", false],
  [{ wrongSize: true }, `lock ${dit.size}, Hub ${dit.size + 1}.`, "validation", false],
  [
    { wrongByte: true },
    `SHA-256 mismatch for ${dit.path}: expected ${dit.sha256}`,
    "validation",
    false,
  ],
])("makes no blob of a hub with %j", async (fault, message, code, keepsPartialFile) => {
  writeFileSync(partialPath(), bytes.subarray(0, 1000));
  hub.fault = fault;

  const error = await download().catch((failure) => failure);

  expect([error.message, error.code]).toEqual([expect.stringContaining(message), code]);
  expect([existsSync(blobPath()), existsSync(partialPath())]).toEqual([false, keepsPartialFile]);
});

it("writes nothing that a hub sends beyond the locked size", async () => {
  hub.fault = { extraBytes: 5_000_000 };
  await expect(download()).rejects.toThrow(`Size mismatch for ${dit.path}`);
  expect(statSync(partialPath()).size).toBeLessThanOrEqual(dit.size);
});

it("says so when the hub can’t be reached", async () => {
  await hub.close();
  await expect(download()).rejects.toThrow(
    "Hugging Face can’t be reached. Check your connection, then retry.",
  );
});

it("keeps the signature of an address out of its error", async () => {
  hub.fault = { refuse: 500 };
  const request: typeof fetch = (url, init) => fetch(`${url}?Signature=secret`, init);
  const logged = inspect(await download({ request }).catch((error) => error));
  expect(logged).toContain(dit.path);
  expect(logged).not.toContain("secret");
});
