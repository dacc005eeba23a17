/*
 * Runs both readers of private input against real files in a temporary folder. writeInput builds
 * an input that suits either reader, and the cases then alter a member, the file's mode or its
 * text and look at the message thrown. The shared cases run once for each reader and also check
 * whether the file is still on disk, because a refusal before parsing leaves it and a later one
 * does not. The two tables at the end hold the refusals that differ between the readers.
 */
import { chmodSync, existsSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { temporaryFolder } from "../../tests/setup/temporary-folder";
import { readEditorSpikeInput, readReleaseSmokeInput } from "./private-input";

/**
 * Sixteen characters twice make 32 lower-case hex digits, the exact form the readers accept.
 */
const MARKER = "0123456789abcdef".repeat(2);

/** An input that either reader takes. In a change, "~" stands for the temporary root. */
function writeInput(change: object = {}) {
  const tempRoot = temporaryFolder();
  const members = {
    hfToken: "hf_secret",
    processMarker: MARKER,
    tempRoot,
    audioPath: "~/private.wav",
    resultPath: "~/out/result.json",
    ...change,
  };
  const path = join(tempRoot, "input.json");
  // The replacement works on the JSON text and touches a tilde only right after a quote.
  // "~/private.wav" thus lands in the root, while "~-beside/result.json" becomes a neighbour whose
  // name merely begins like the root.
  writeFileSync(path, JSON.stringify(members).replaceAll('"~', `"${tempRoot}`), { mode: 0o600 });
  for (const name of ["private.wav", "shared.wav"]) {
    writeFileSync(join(tempRoot, name), "", { mode: 0o600 });
  }
  chmodSync(join(tempRoot, "shared.wav"), 0o640);
  return path;
}

describe.each([
  { label: "Release smoke input", read: readReleaseSmokeInput, own: "hfToken" },
  { label: "Editor-spike input", read: readEditorSpikeInput, own: "audioPath" },
])("$label", ({ label, read, own }) => {
  it("is read once, for its four members", () => {
    const path = writeInput();
    expect(Object.keys(read(path)).sort()).toEqual([
      own,
      "processMarker",
      "resultPath",
      "tempRoot",
    ]);
    expect(existsSync(path)).toBe(false);
  });

  it("is refused and left alone unless it is the user's own private file", () => {
    const path = writeInput();
    expect(() => read("input.json")).toThrow(`${label} path must be absolute`);
    symlinkSync(path, `${path}.link`);
    expect(() => read(`${path}.link`)).toThrow(`${label} must be a private regular file`);
    // The pretended user stays in force for the next check too: the mode is tested before the
    // owner, so the 0o640 file draws the other message.
    const getuid = vi.spyOn(process, "getuid").mockReturnValue(54_321);
    onTestFinished(() => getuid.mockRestore());
    expect(() => read(path)).toThrow(`${label} has the wrong owner`);
    chmodSync(path, 0o640);
    expect(() => read(path)).toThrow(`${label} must be a private regular file`);
    expect(existsSync(path)).toBe(true);
  });

  it("stays, and is not quoted, when its JSON is broken", () => {
    const path = writeInput();
    // Overwriting keeps the file's 0o600 mode, so the reader gets as far as parsing. Expecting an
    // Error object compares the full message, which would expose any quoted text.
    writeFileSync(path, '{"hfToken": hf_secret}');
    expect(() => read(path)).toThrow(new Error(`${label} is not valid JSON`));
    expect(existsSync(path)).toBe(true);
  });

  // The markers fail in turn for upper case, for 31 digits and for 33.
  it.each([
    [{ processMarker: MARKER.toUpperCase() }, "requires a process marker"],
    [{ processMarker: MARKER.slice(1) }, "requires a process marker"],
    [{ processMarker: `${MARKER}0` }, "requires a process marker"],
    [{ tempRoot: "root" }, "requires an absolute tempRoot"],
  ])("is gone when it is refused for %o", (change, complaint) => {
    const path = writeInput(change);
    expect(() => read(path)).toThrow(`${label} ${complaint}`);
    expect(existsSync(path)).toBe(false);
  });
});

it.each([
  [{ hfToken: "" }, "input requires hfToken"],
  [{ resultPath: "result.json" }, "input requires an absolute resultPath"],
  [{ resultPath: "~" }, "resultPath must be inside tempRoot"],
  [{ resultPath: "~/../result.json" }, "resultPath must be inside tempRoot"],
])("refuses a release smoke input with %o", (change, complaint) => {
  expect(() => readReleaseSmokeInput(writeInput(change))).toThrow(`Release smoke ${complaint}`);
});

// shared.wav lies inside the root and exists, so its group-readable mode is what gets it refused.
it.each([
  [{ audioPath: 1 }, "input requires an audioPath"],
  [{ resultPath: null }, "input requires a resultPath"],
  [{ audioPath: "~" }, "audioPath must be inside the editor-spike temp root"],
  [{ resultPath: "~-beside/result.json" }, "resultPath must be inside the editor-spike temp root"],
  [{ resultPath: "result.json" }, "resultPath must be absolute"],
  [{ audioPath: "~/shared.wav" }, "audio fixture must be a private regular file"],
])("refuses an editor-spike input with %o", (change, complaint) => {
  expect(() => readEditorSpikeInput(writeInput(change))).toThrow(`Editor-spike ${complaint}`);
});
