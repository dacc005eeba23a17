/*
 * Tests how paths are held inside a boundary, using real folders and symlinks. Most tests build
 * the same small tree and compare the resolved path or the refusal. The last one goes through the
 * data home instead, first in a normal run and then in an isolated one.
 */
import { existsSync, mkdirSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { temporaryFolder } from "../../tests/setup/temporary-folder";
import { setIsolatedDataHome } from "../frame/data-home";
import {
  pathContains,
  pathContainsOnDisk,
  safeAbsolutePathInside,
  safePathInside,
} from "./safe-paths";
import { privateDataHome } from "./testing/private-data-home";
import { writeTree } from "./testing/trees";

/**
 * Lib is a text prefix of its sibling Library, so a plain prefix check would take the sibling for
 * a part of the boundary. The three links lead inside, to the sibling, and to nothing.
 */
function boundaryWithLinks() {
  const top = writeTree(temporaryFolder(), { "Lib/real/a.wav": "", "Library/b.wav": "" });
  const boundary = join(top, "Lib");
  symlinkSync(join(boundary, "real"), join(boundary, "inward"));
  symlinkSync(join(top, "Library"), join(boundary, "outward"));
  symlinkSync(join(top, "nowhere"), join(boundary, "dangling"));
  return { top, boundary };
}

// "..hidden" is an ordinary name: only ".." itself, or ".." followed by a separator, leads out of
// the boundary.
it.each([
  { target: "", real: "" },
  { target: "new/folder/a.wav", real: "new/folder/a.wav" },
  { target: "inward/new.wav", real: "real/new.wav" },
  { target: "..hidden", real: "..hidden" },
])("resolves '$target' inside its boundary", ({ target, real }) => {
  const { boundary } = boundaryWithLinks();
  expect(safeAbsolutePathInside(boundary, `${boundary}/${target}`)).toBe(join(boundary, real));
});

// The dangling link doesn't count as existing, so the walk stops at the boundary and then finds
// the link among the missing names. Below a file, lstat answers ENOTDIR, which is passed on
// because only ENOENT means absent.
it.each([
  { target: "../Library/b.wav", refusal: "Path escapes BOUNDARY." },
  { target: "new/../../elsewhere", refusal: "Path escapes BOUNDARY." },
  { target: "outward/new.wav", refusal: "Path escapes BOUNDARY." },
  { target: "dangling/new.wav", refusal: "Path traverses a symlink and escapes BOUNDARY." },
  { target: "real/a.wav/below", refusal: "ENOTDIR" },
])("refuses '$target'", ({ target, refusal }) => {
  const { boundary } = boundaryWithLinks();
  // Joined as text, because join would fold the ".." parts before the function sees them.
  expect(() => safeAbsolutePathInside(boundary, `${boundary}/${target}`)).toThrow(
    refusal.replace("BOUNDARY", boundary),
  );
});

it("refuses relative paths", () => {
  expect(() => safeAbsolutePathInside("/", "tmp")).toThrow("Storage paths must be absolute.");
});

it("tells containment by text from containment on disk", () => {
  const { top, boundary } = boundaryWithLinks();
  // The last two names don't exist, so the check on disk starts from the real path of the link,
  // which is Library.
  const throughLink = join(boundary, "outward", "not", "yet");

  expect(pathContains(boundary, join(top, "Library"))).toBe(false);
  expect(pathContains(join(top, "Library"), throughLink)).toBe(false);
  expect(pathContainsOnDisk(join(top, "Library"), throughLink)).toBe(true);
  expect(pathContainsOnDisk(join(boundary, "real"), throughLink)).toBe(false);
  expect(pathContainsOnDisk(join(top, "nowhere"), boundary)).toBe(false);
});

// Last in the file: the isolated home is never unset.
it("follows a linked folder of the data home, except in an isolated run", async () => {
  const { home } = await privateDataHome();
  const elsewhere = join(temporaryFolder(), "Tolmira");
  mkdirSync(elsewhere);
  symlinkSync(elsewhere, join(home, "Tolmira"));

  expect(safePathInside("Tolmira/Library", "Tolmira/Library/a")).toBe(`${elsewhere}/Library/a`);
  expect(existsSync(join(elsewhere, "Library"))).toBe(true);
  expect(() => safePathInside("Tolmira/Library", "Tolmira/Models")).toThrow(
    "Path escapes Tolmira/Library.",
  );

  setIsolatedDataHome(home);
  // The message names the home, not the boundary, because the boundary itself is refused first.
  // That happens before mkdir, so no Models folder appears behind the link.
  expect(() => safePathInside("Tolmira/Models", "Tolmira/Models")).toThrow(`Path escapes ${home}.`);
  expect(existsSync(join(elsewhere, "Models"))).toBe(false);
});
