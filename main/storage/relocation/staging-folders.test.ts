/*
 * Checks what becomes of a withdrawn copy that changes while it is renamed away. The substitute
 * rename moves the tree, adds a foreign file and may then disturb the old place, so the copy has
 * to go back or stay in staging with the reason logged.
 */
import { type PathLike, renameSync, rmdirSync, symlinkSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { readTree, writeTree } from "../testing/trees";
import { proveStorageContent } from "./content-proof";
import { withdrawCopy } from "./staging-folders";

const COPIED = { "a.wav": "audio" };
const THEIRS = { "theirs.wav": "precious" };

/** Withdraws a copy into which somebody puts a file at the very moment of its renaming. */
async function withdrawChangingCopy(meanwhile: (root: string) => unknown = () => {}) {
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  onTestFinished(() => logged.mockRestore());
  const root = writeTree(join(temporaryFolder(), "Tolmira", "Library"), COPIED);
  const stagingRoot = join(temporaryFolder(), "staging");

  await withdrawCopy(await proveStorageContent(root, "library"), stagingRoot, {
    // Replaces only the renaming into staging; the way back uses the real function.
    rename(from: PathLike, to: PathLike) {
      renameSync(from, to);
      writeTree(stagingRoot, THEIRS);
      meanwhile(root);
    },
  });
  // The withdrawal logs its failure instead of throwing it, as the second argument after the
  // scope.
  return { root, stagingRoot, loggedError: logged.mock.lastCall?.[1] };
}

it("puts a changed copy back instead of removing it", async () => {
  const { root, stagingRoot } = await withdrawChangingCopy();
  expect([readTree(root), readTree(stagingRoot)]).toEqual([{ ...COPIED, ...THEIRS }, {}]);
});

// Even an empty folder counts as occupied. A missing parent passes that check, but then the rename
// fails. A parent that links to itself can't be resolved, so the place is neither present nor
// absent.
it.each<[name: string, meanwhile: (root: string) => unknown, reason: string]>([
  ["is occupied", (root) => writeTree(root, {}), " because ROOT is occupied"],
  ["is gone", (root) => rmdirSync(dirname(root)), ""],
  [
    "can't be examined",
    (root) => [rmdirSync(dirname(root)), symlinkSync(dirname(root), dirname(root))],
    " because ROOT could not be checked safely",
  ],
])("keeps a changed copy, and logs where, when its place %s", async (_name, meanwhile, reason) => {
  const { root, stagingRoot, loggedError } = await withdrawChangingCopy(meanwhile);

  expect(readTree(stagingRoot)).toEqual({ ...COPIED, ...THEIRS });
  expect(loggedError.message).toBe(
    `The unverified library destination was retained at ${stagingRoot}${reason.replace("ROOT", root)}.`,
  );
});
