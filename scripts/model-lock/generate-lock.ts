import { createHash } from "node:crypto";
import { downloadFile, type ListFileEntry, listFiles, modelInfo } from "@huggingface/hub";
import { artifactIncluded } from "../../main/models/catalog";
import type { CatalogModel, CatalogModelSource } from "../../main/models/catalog-model";
import {
  artifactsOf,
  calculateModelLockDigest,
  MODEL_LOCK_VERSION,
  type ModelLock,
  type ModelLockArtifact,
  type ModelLockEntry,
  type ModelLockSource,
  totalSize,
  validateLock,
} from "../../main/models/lock-format";

/** Without an address, the real Hub is asked. */
interface Hub {
  hubUrl?: string;
  accessToken?: string;
}

/** Pins each source of each model at its newest commit. */
export async function generateLock(
  catalog: readonly Pick<CatalogModel, "id" | "sources">[],
  hub: Hub,
): Promise<ModelLock> {
  // Each repository is asked once, so models that share one are pinned to the same commit.
  const repos = new Set(catalog.flatMap((model) => model.sources.map((source) => source.repo)));
  const revisions = new Map<string, string>();
  for (const name of repos) {
    revisions.set(name, (await modelInfo({ ...hub, name, additionalFields: ["sha"] })).sha);
  }

  const models: Record<string, ModelLockEntry> = {};
  for (const model of catalog) {
    const sources = await Promise.all(
      model.sources.map((source) => pinSource(source, String(revisions.get(source.repo)), hub)),
    );
    const contents = { totalBytes: totalSize(artifactsOf({ sources })), sources };
    models[model.id] = { lockDigest: calculateModelLockDigest(contents), ...contents };
  }
  return validateLock({ version: MODEL_LOCK_VERSION, models });
}

async function pinSource(
  source: CatalogModelSource,
  revision: string,
  hub: Hub,
): Promise<ModelLockSource> {
  const commit = { ...hub, repo: source.repo, revision };
  const artifacts: ModelLockArtifact[] = [];
  for await (const file of listFiles({ ...commit, recursive: true })) {
    if (file.type !== "file" || !artifactIncluded(source, file.path)) continue;
    const { path, size, oid, lfs } = file;
    const sha256 = lfs?.oid ?? (await hashSmallFile(file, commit));
    artifacts.push({ path, size, sha256, oid, lfsOid: lfs?.oid });
  }
  // The order counts for the digest, so it must not be left to the Hub.
  artifacts.sort((a, b) => (a.path < b.path ? -1 : 1));
  return { repo: source.repo, revision, artifacts };
}

async function hashSmallFile(
  { path, size }: ListFileEntry,
  commit: Hub & { repo: string; revision: string },
) {
  // The Hub refuses the client's question for the size of an empty file.
  const file = size === 0 ? new Blob() : await downloadFile({ ...commit, path, xet: false });
  const bytes = file && Buffer.from(await file.arrayBuffer());
  if (bytes?.length !== size) {
    throw new Error(`The Hub did not send the ${size} bytes of ${commit.repo}/${path}.`);
  }
  return createHash("sha256").update(bytes).digest("hex");
}
