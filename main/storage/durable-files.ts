import { closeSync, fsyncSync, openSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { open, rename } from "node:fs/promises";
import { dirname } from "node:path";

/** Makes the content of a file survive a power cut. */
export async function syncFile(path: string) {
  const handle = await open(path, "r");
  try {
    await handle.sync();
  } finally {
    await handle.close();
  }
}

/** Makes the names in a folder survive a power cut: call it after a rename or a removal. */
export const syncFolder = syncFile;

/** Gives a finished file or folder its name. Whole and under that name, it survives a power cut. */
export async function moveDurably(from: string, to: string) {
  await syncFile(from);
  await rename(from, to);
  await syncFolder(dirname(to));
}

/** `syncFile` and `syncFolder` for callers that must not let other work in between. */
export function syncPathSync(path: string) {
  const descriptor = openSync(path, "r");
  try {
    fsyncSync(descriptor);
  } finally {
    closeSync(descriptor);
  }
}

/**
 * Whatever happens meanwhile, the file has its old content or its new one, never a part of it.
 * A power cut can still bring the old one back until the folder is synced.
 */
export function replaceFileSync(path: string, content: string) {
  const partialPath = `${path}.partial`;
  try {
    writeFileSync(partialPath, content);
    syncPathSync(partialPath);
    renameSync(partialPath, path);
  } catch (error) {
    rmSync(partialPath, { force: true });
    throw error;
  }
}
