import { createWriteStream, readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { ZipFile } from "yazl";

/** Zips an application as a release is zipped, with its modes. Stored, for loopback is quick. */
export async function archiveBundle(bundle: string, archivePath: string) {
  const zip = new ZipFile();
  for (const name of readdirSync(bundle, { recursive: true, encoding: "utf8" })) {
    const path = join(bundle, name);
    if (statSync(path).isFile()) zip.addFile(path, `Tolmira.app/${name}`, { compress: false });
  }
  zip.end();
  await pipeline(zip.outputStream, createWriteStream(archivePath));
}

export function nextPatchVersion(version: string) {
  return version.replace(/\d+$/, (patch) => String(Number(patch) + 1));
}
