/*
 * Tests the box of release notes at the limits of its text, then the notes that ship with the
 * application. The first part writes temporary files, while the second reads the real folder, by a
 * path relative to the working directory.
 */
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { version } from "../../package.json";
import { temporaryFolder } from "../../tests/setup/temporary-folder";
import { whatsNewBox } from "./whats-new";

const unreadable = {
  type: "warning",
  detail: "Release notes could not be loaded from this installation.",
};

it.each([
  { notes: "missing", text: null, box: unreadable },
  { notes: "blank", text: " \n", box: unreadable },
  { notes: "too long", text: "x".repeat(20_001), box: unreadable },
  {
    notes: "longest",
    text: `\n${"x".repeat(20_000)}\n`,
    box: { type: "info", detail: "x".repeat(20_000) },
  },
])("has a box for $notes notes", async ({ text, box }) => {
  // For the "missing" row nothing is written here, so the read itself fails. The "longest" row has
  // 20,002 characters in the file, but 20,000 once its newlines are trimmed.
  const path = join(temporaryFolder(), "1.2.3.md");
  if (text !== null) writeFileSync(path, text);
  expect(await whatsNewBox("1.2.3", path)).toMatchObject(box);
});

it("ships notes for this version, and none with markup that the box would show raw", () => {
  const folder = "resources/release-notes";
  expect(readdirSync(folder)).toContain(`${version}.md`);
  for (const name of readdirSync(folder)) {
    // With the `m` flag, `^` matches at each line, so a heading or list sign is refused at any
    // line's start, and a backtick or asterisk anywhere. The name is passed along to identify the
    // failing file.
    expect(readFileSync(join(folder, name), "utf8"), name).not.toMatch(/^[#*-]|[`*]/m);
  }
});
