import { mkdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { fileURLToPath } from "node:url";
import { parseArgs } from "node:util";
import { CATALOG } from "../../main/models/catalog";
import { ModelHub } from "../../platform/model-hub/hub";
import { generateLock } from "./generate-lock";

// npm run model-lock                 pins the real Hub; HF_TOKEN opens gated repositories
// npm run model-lock -- --stand-in   pins the stand-in hub
const { values } = parseArgs({ options: { "stand-in": { type: "boolean" } } });

if (values["stand-in"]) {
  const hub = await ModelHub.start();
  const lock = await generateLock(CATALOG, { hubUrl: hub.url }).finally(() => hub.close());
  writeLock("platform/model-hub/model-lock.json", { standIn: true, ...lock });
} else {
  const lock = await generateLock(CATALOG, { accessToken: process.env.HF_TOKEN });
  // A total far from the catalog's size means that the repository has changed.
  console.table(
    CATALOG.map(({ id, approximatePackageBytes }) => ({
      model: id,
      "locked bytes": lock.models[id]?.totalBytes,
      "catalog bytes": approximatePackageBytes,
    })),
  );
  writeLock("resources/model-lock.json", lock);
}

function writeLock(repositoryPath: string, lock: object) {
  const path = fileURLToPath(new URL(`../../${repositoryPath}`, import.meta.url));
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, `${JSON.stringify(lock, null, 2)}\n`);
  console.log(`Wrote ${repositoryPath}`);
}
