/*
 * Checks the listing of a storage tree, and the content proof built on it, against real temporary
 * folders. The first group pins down the digest's exact input, the order of entries and the
 * refusal of links and pipes. The second changes a tree during or after its proof to see which
 * changes break it.
 */
import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import { appendFileSync, chmodSync, linkSync, symlinkSync, utimesSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, it } from "vitest";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { writeTree } from "../testing/trees";
import { assertStorageContentProofCurrent, proveStorageContent } from "./content-proof";
import { inventory, storageInventoryDigest } from "./storage-inventory";

const sha256 = (text: string) => createHash("sha256").update(text).digest("hex");
const CHANGED = "The library storage changed while its contents were being verified.";

describe("an inventory", () => {
  // Recovery compares a fresh digest with the one in the journal. Another key order or mode format
  // would make intact trees look changed.
  it("has the digest that earlier runs have written into their journals", async () => {
    const root = writeTree(temporaryFolder(), { "a/x.wav": "abc", "a/.DS_Store": "ignored" });
    // Fixed modes keep the umask out of the digest: 0o755 is 493 and 0o644 is 420.
    chmodSync(join(root, "a"), 0o755);
    chmodSync(join(root, "a/x.wav"), 0o644);
    const proof = await proveStorageContent(root, "library");

    expect(storageInventoryDigest(proof.inventory)).toBe(
      sha256(
        `{"entries":[{"kind":"directory","relativePath":"a","mode":493},{"kind":"file","relativePath":"a/x.wav","mode":420,"size":3,"hardLinkGroup":0,"contentSha256":"${sha256("abc")}"}],"storedBytes":3}`,
      ),
    );
  });

  it("orders names for people, and those that read alike by their code units", () => {
    // The soft hyphen has no weight in collation, so the first two names tie and code units
    // decide. By code units alone, "B" would come before "a".
    const names = ["a", "a\u00ad", "B/z", "c"];
    const files = Object.fromEntries(names.toReversed().map((name) => [name, ""]));
    const { entries } = inventory(writeTree(temporaryFolder(), files), "library");
    expect(entries.map((entry) => entry.relativePath)).toEqual(["a", "a\u00ad", "B", "B/z", "c"]);
  });

  it("refuses links and special files by name", () => {
    const [linked, piped] = [temporaryFolder(), temporaryFolder()];
    symlinkSync(piped, join(linked, "link"));
    execFileSync("mkfifo", [join(piped, "pipe")]);

    const linkRefusal = `Refusing to move symlinked model storage: ${linked}/link`;
    expect(() => inventory(linked, "model")).toThrow(linkRefusal);
    // A link at the root itself is refused too, not followed.
    expect(() => inventory(join(linked, "link"), "model")).toThrow(linkRefusal);
    expect(() => inventory(piped, "model")).toThrow(
      `Refusing to move unsupported model storage entry: ${piped}/pipe`,
    );
  });
});

describe("a content proof", () => {
  it("reads and counts a file with two names once", async () => {
    // 4 × 600,000 bytes, plus 5 for "other", make 2,400,005; counting the second name "c" would
    // nearly double that.
    const content = "long".repeat(600_000);
    const root = writeTree(temporaryFolder(), { a: content, b: "other" });
    linkSync(join(root, "a"), join(root, "c"));
    let bytesRead = 0;
    const proof = await proveStorageContent(root, "library", (count) => {
      bytesRead += count;
    });

    const first = { hardLinkGroup: 0, contentSha256: sha256(content) };
    expect(proof.inventory.entries).toMatchObject([first, { hardLinkGroup: 1 }, first]);
    expect([proof.inventory.storedBytes, bytesRead]).toEqual([2_400_005, 2_400_005]);
  });

  it.each<[string, (root: string) => void]>([
    ["a file grows", (root) => appendFileSync(join(root, "a"), "more")],
    ["a file is touched", (root) => utimesSync(join(root, "a"), 1, 1)],
    ["a file appears", (root) => writeTree(root, { b: "" })],
  ])("fails when %s meanwhile", async (_name, change) => {
    const root = writeTree(temporaryFolder(), { a: "abc" });
    // Popped at the first progress count, so the change happens once, while the proof is still
    // under way.
    const changes = [change];
    const proof = proveStorageContent(root, "library", () => changes.pop()?.(root));
    await expect(proof).rejects.toThrow(CHANGED);
  });

  it("outlasts a Finder file, but no other change", async () => {
    const root = writeTree(temporaryFolder(), { "folder/a": "abc" });
    const proof = await proveStorageContent(root, "library");

    // Adding this file alters the folder's modification time, which the proof must tolerate; the
    // folder's mode still counts.
    writeTree(root, { "folder/.DS_Store": "view" });
    assertStorageContentProofCurrent(proof);
    chmodSync(join(root, "folder"), 0o711);
    expect(() => assertStorageContentProofCurrent(proof)).toThrow(CHANGED);
  });
});
