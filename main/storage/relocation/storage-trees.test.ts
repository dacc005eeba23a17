/*
 * Tests copying and removing storage trees on real folders. The permission tests run inside
 * asOrdinaryUser, which lends them a source and an empty copy folder and removes what is left. The
 * progress test sorts the reported bytes by whether syncing has begun.
 */
import { chmodSync, chownSync, existsSync, mkdirSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { expect, it, vi } from "vitest";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { syncFile } from "../durable-files";
import { writeTree } from "../testing/trees";
import { inventory } from "./storage-inventory";
import { copyStorageTree, removeStorageTree } from "./storage-trees";

// With spy, the real functions still run and their calls are recorded.
vi.mock("../durable-files", { spy: true });

const NOBODY = 65534;

/** Nothing is ever refused to root, so a test that runs as root steps down for a while. */
async function asOrdinaryUser(work: (source: string, copy: string) => Promise<void>) {
  const folder = temporaryFolder();
  const isRoot = process.geteuid?.() === 0;
  if (isRoot) {
    // The folder must change hands while the process is still root; afterwards it couldn't give it
    // away.
    chownSync(folder, NOBODY, NOBODY);
    process.seteuid?.(NOBODY);
  }
  try {
    const source = writeTree(join(folder, "source"), { "locked/inner/a.wav": "audio" });
    mkdirSync(join(folder, "copy"));
    await work(source, join(folder, "copy"));
    // Runs before root is regained, so leftover read-only folders are removed under ordinary
    // permissions.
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
    // The inventory can still list a closed file, so the copying is what fails. With the folder
    // closed below, the inventory itself fails.
    chmodSync(join(source, "locked/inner/a.wav"), 0o000);
    await expect(
      copyStorageTree(source, copy, inventory(source, "library"), () => {}),
    ).rejects.toThrow(`It could not read ${source}/locked/inner/a.wav.`);

    chmodSync(join(source, "locked"), 0o000);
    expect(() => inventory(source, "library")).toThrow(`It could not read ${source}/locked.`);
  }));

it("goes on counting while it syncs, in whole bytes and up to the exact total", async () => {
  const tree = { "takes/a.wav": "12345", "takes/b.wav": "123", "c.wav": "12" };
  const source = writeTree(join(temporaryFolder(), "source"), tree);
  const counted = { writing: 0, syncing: 0 };
  // Earlier tests have synced files too, and their calls would make every byte count as syncing.
  const sync = vi.mocked(syncFile).mockClear();

  await copyStorageTree(source, temporaryFolder(), inventory(source, "library"), (bytes) => {
    expect(bytes).toSatisfy(Number.isInteger);
    counted[sync.mock.calls.length > 0 ? "syncing" : "writing"] += bytes;
  });
  // The files hold 5 + 3 + 2 = 10 bytes. Writing adds 10 halves, which makes 5, and syncing adds
  // the other 5.
  expect(counted).toEqual({ writing: 5, syncing: 5 });
});
