/*
 * Runs the file checks on real files, folders and links, and the token store on clock values
 * passed in by hand, so no test has to wait. The rules turn a fault into the message of an error,
 * which lets `toThrow` name the fault.
 */
import { mkdirSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { temporaryFolder } from "../../tests/setup/temporary-folder";
import {
  isSelectionToken,
  OneUseTokens,
  revalidateSelectedFile,
  validateSelectedFile,
} from "./file-selections";

const rules = { maxBytes: 4, refusal: (fault: string) => new Error(fault) };

function folderWith(files: Record<string, string>) {
  const folder = temporaryFolder();
  for (const [name, content] of Object.entries(files)) writeFileSync(join(folder, name), content);
  return (name: string) => join(folder, name);
}

it.each([
  ["empty", "wrongSize"],
  ["long", "wrongSize"],
  ["link", "notRegular"],
  ["folder", "notRegular"],
  ["missing", "unavailable"],
])("refuses the file called %s", (name, fault) => {
  // With a limit of 4 bytes "1234" just fits and "12345" is one over. "missing" is never created,
  // so looking at it fails.
  const at = folderWith({ empty: "", full: "1234", long: "12345" });
  symlinkSync(at("full"), at("link"));
  mkdirSync(at("folder"));
  expect(() => validateSelectedFile(at(name), rules)).toThrow(fault);
});

it("knows a file in a linked folder by its real path, until it is touched", () => {
  const at = folderWith({ full: "1234" });
  symlinkSync(at("."), at("alias"));
  const file = validateSelectedFile(at("alias/full"), rules);
  expect(file).toMatchObject({ absolutePath: at("full"), displayName: "full" });
  expect(revalidateSelectedFile(file, rules)).toEqual(file);

  // Content and size stay the same here, so the changed times alone must give the file away.
  utimesSync(at("full"), 1, 1);
  expect(() => revalidateSelectedFile(file, rules)).toThrow("changedSinceSelected");
});

it("honours a token once, and remembers an expired one until the next is issued", () => {
  const tokens = new OneUseTokens<string>(100);
  const [used = "", late = "", forgotten = ""] = ["a", "b", "c"].map((e) => tokens.issue(e, 0));
  expect(isSelectionToken(used)).toBe(true);
  expect([tokens.take(used, 99), tokens.take(used, 99)]).toEqual([
    { entry: "a", expired: false },
    undefined,
  ]);
  // Issued at 0 with a lifetime of 100, a token is good at 99 and expired at 100.
  expect(tokens.take(late, 100)?.expired).toBe(true);
  // Issuing at 100 sweeps out "c", which had not been taken.
  tokens.issue("d", 100);
  expect(tokens.take(forgotten, 100)).toBeUndefined();
});
