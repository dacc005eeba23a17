import { randomUUID } from "node:crypto";
import { constants, createWriteStream, renameSync } from "node:fs";
import { chmod, lstat, mkdir, mkdtemp, readdir, realpath, rm, symlink } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { text } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import { reportDiagnosticError } from "../../frame/diagnostics";
import { syncFile, syncFolder } from "../../storage/durable-files";

const BUNDLE_NAME = "Tolmira.app";
const EXECUTABLE = "Contents/MacOS/Tolmira";

/**
 * Puts the archive's application in the place of the running one. A failure leaves the old one
 * whole. After a success nothing can be imported any more: our own chunks have moved away.
 */
export async function replaceBundle(bundle: string, archivePath: string) {
  const staging = await mkdtemp(join(dirname(bundle), stagingPrefix(bundle)));
  // By a name that the archive can't know, no link in it leads out and back in.
  const [next, previous] = [join(staging, randomUUID()), join(staging, "previous")];
  try {
    await unpack(archivePath, next);
    if (!(await lstat(join(next, EXECUTABLE))).isFile())
      throw new Error("The update archive holds no application");
    renameSync(bundle, previous);
  } catch (error) {
    await rm(staging, { recursive: true, force: true });
    throw error;
  }
  try {
    renameSync(next, bundle);
  } catch (error) {
    renameSync(previous, bundle);
    throw error;
  }
  // The update is in place, whatever becomes of this.
  await syncFolder(dirname(bundle)).catch((error) =>
    reportDiagnosticError("Application update", error),
  );
}

/** The old application, or what a failed update left. */
export async function removeUpdateLeftovers(bundle: string) {
  for (const name of await readdir(dirname(bundle))) {
    if (name.startsWith(stagingPrefix(bundle)))
      await rm(join(dirname(bundle), name), { recursive: true, force: true });
  }
}

function stagingPrefix(bundle: string) {
  return `.${basename(bundle)}.updating-`;
}

async function unpack(archivePath: string, bundle: string) {
  const links = new Map<string, string>();
  // It refuses names that are absolute or lead upward.
  const { default: yauzl } = await import("yauzl");
  const archive = await yauzl.openPromise(archivePath);
  for await (const entry of archive.eachEntry()) {
    const { fileName } = entry;
    if (!fileName.startsWith(`${BUNDLE_NAME}/`)) continue;

    const path = join(bundle, fileName.slice(BUNDLE_NAME.length));
    await mkdir(fileName.endsWith("/") ? path : dirname(path), { recursive: true });
    if (fileName.endsWith("/")) continue;
    const content = await archive.openReadStreamPromise(entry);
    const mode = entry.externalFileAttributes >>> 16;
    if ((mode & constants.S_IFMT) === constants.S_IFLNK) {
      links.set(path, await text(content));
      continue;
    }
    await pipeline(content, createWriteStream(path, { flags: "wx" }));
    await chmod(path, mode & 0o777 || 0o644);
  }
  for (const name of await readdir(bundle, { recursive: true })) await syncFile(join(bundle, name));
  await syncFolder(bundle);
  await makeLinks(links, await realpath(bundle));
}

/** Last, so that no file is written through one. Frameworks are full of them. */
async function makeLinks(links: Map<string, string>, bundle: string) {
  for (const [path, target] of links) {
    await symlink(target, path);
    await syncFolder(dirname(path));
  }
  // Only now, for a link may lead out by way of another.
  for (const path of links.keys()) {
    if (!(await realpath(path)).startsWith(`${bundle}/`))
      throw new Error(`The update archive holds a link that leads out of it: ${basename(path)}`);
  }
}
