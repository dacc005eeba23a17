import { chmodSync, chownSync, existsSync, mkdirSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { expect, it, vi } from "vitest";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { syncFile } from "../durable-files";
import { writeTree } from "../testing/trees";
import { inventory } from "./storage-inventory";
import { copyStorageTree, removeStorageTree } from "./storage-trees";

vi.mock("../durable-files", { spy: true });

const NOBODY = 65534;

/** Nothing is ever refused to root, so a test that runs as root steps down for a while. */
async function asOrdinaryUser(work: (source: string, copy: string) => Promise<void>) {
  const folder = temporaryFolder();
  const isRoot = process.geteuid?.() === 0;
  if (isRoot) {
    chownSync(folder, NOBODY, NOBODY);
    process.seteuid?.(NOBODY);
  }
  try {
    const source = writeTree(join(folder, "source"), { "locked/inner/a.wav": "audio" });
    mkdirSync(join(folder, "copy"));
    await work(source, join(folder, "copy"));
    for (const name of readdirSync(folder)) await removeStorageTree(join(folder, name));
  } finally {
    if (isRoot) process.seteuid?.(0);
  }
}

it("copies and removes read-only folders", () =>
  asOrdinaryUser(async (source, copy) => {
    chmodSync(join(source, "locked/inner"), 0o555);
    chmodSync(join(source, "locked"), 0o500);

    await copyStorageTree(source, copy, inventory(source, "library"), () => {});
    expect(inventory(copy, "library")).toEqual(inventory(source, "library"));
    await removeStorageTree(copy);
    expect(existsSync(copy)).toBe(false);
  }));

it("names a file or a folder that can't be read", () =>
  asOrdinaryUser(async (source, copy) => {
    chmodSync(join(source, "locked/inner/a.wav"), 0o000);
    await expect(
      copyStorageTree(source, copy, inventory(source, "library"), () => {}),
    ).rejects.toThrow(`It could not read ${source}/locked/inner/a.wav.`);

    chmodSync(join(source, "locked"), 0o000);
    expect(() => inventory(source, "library")).toThrow(`It could not read ${source}/locked.`);
  }));

it("syncs every entry once, and most of them before the progress is full", async () => {
  const tree = Object.fromEntries(Array.from({ length: 1100 }, (_, n) => [`takes/${n}.wav`, "a"]));
  const source = writeTree(join(temporaryFolder(), "source"), tree);
  const copy = temporaryFolder();
  const synced: string[] = [];
  let syncedAtLastByte = 0;
  vi.mocked(syncFile).mockImplementation(async (path) => void synced.push(path));

  await copyStorageTree(source, copy, inventory(source, "library"), () => {
    syncedAtLastByte = synced.length;
  });
  const entries = ["", "takes", ...Object.keys(tree)].map((path) => join(copy, path));
  expect(synced.toSorted()).toEqual(entries.toSorted());
  expect(syncedAtLastByte).toBeGreaterThan(entries.length / 2);
});
