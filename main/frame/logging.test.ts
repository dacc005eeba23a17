/*
 * Tests the log file on a real temporary folder, and the console capture on fakes for the console,
 * the file and both terminal streams. The fakes let a write fail on demand and leave the real
 * console untouched.
 */
import { EventEmitter } from "node:events";
import { chmodSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, it, vi } from "vitest";
import { temporaryFolder } from "../../tests/setup/temporary-folder";
import { LogFile, MAX_LOG_BYTES } from "./log-file";
import { captureConsole } from "./logging";

describe("the log file", () => {
  // The first letter is enough to tell which file ended up under which name.
  const firstLetters = (folder: string) =>
    readdirSync(folder).map((name) => `${name}: ${readFileSync(join(folder, name), "utf8")[0]}`);

  it("fills to its limit exactly, then rotates and keeps three older files", () => {
    const folder = temporaryFolder();
    const file = new LogFile(folder);
    // "é" takes two bytes in UTF-8, so each round fills the file to exactly the limit. Counting
    // characters instead would leave it one short. The next letter then forces a rotation.
    for (const letter of "abcd") {
      file.append(letter.repeat(MAX_LOG_BYTES - 2));
      file.append("é");
    }
    // The fourth rotation pushes "a" out, since three older files are kept.
    file.append("e");
    expect(firstLetters(folder)).toEqual([
      "tolmira.log: e",
      "tolmira.log.1: d",
      "tolmira.log.2: c",
      "tolmira.log.3: b",
    ]);
  });

  it("makes what it finds private, and sets an oversized file aside", () => {
    const folder = temporaryFolder();
    chmodSync(folder, 0o755);
    // The file is already at the limit, so the constructor rotates it. Its mode is tightened
    // before that, which is why the older file is private too.
    writeFileSync(join(folder, "tolmira.log"), "o".repeat(MAX_LOG_BYTES), { mode: 0o644 });
    new LogFile(folder).append("new");

    expect(firstLetters(folder)).toEqual(["tolmira.log: n", "tolmira.log.1: o"]);
    const modeOf = (name: string) => statSync(join(folder, name)).mode & 0o777;
    expect([".", "tolmira.log", "tolmira.log.1"].map(modeOf)).toEqual([0o700, 0o600, 0o600]);
  });
});

describe("the captured console", () => {
  function capture() {
    const [append, out, err] = [vi.fn(), vi.fn(), vi.fn()];
    // As in the real console, the levels share two outputs: warnings and errors go to one, the
    // rest to the other.
    const target = { debug: out, info: out, log: out, warn: err, error: err };
    const stdout = new EventEmitter();
    captureConsole({ append }, { target, stdout, stderr: new EventEmitter() });
    return { target, append, out, err, stdout };
  }
  const failWith = (code: string) => () => {
    throw Object.assign(new Error(code), { code });
  };

  it("writes one redacted record to the file and to the terminal", () => {
    const { target, append, err } = capture();
    // The "%s" must come out unchanged, since arguments are joined with spaces and not used as a
    // format.
    target.warn("100%s of", "/file?token=abc", { a: 1 });
    const text = "100%s of /file?token=[redacted] { a: 1 }";
    expect(err.mock.calls).toEqual([[text]]);
    const line = append.mock.calls[0]?.[0];
    expect(line).toMatch(/^\d{4}-\d\d-\d\dT[\d:]{8}\.\d{3}Z /);
    // The timestamp takes 24 characters and a space follows, so the level starts at 25.
    expect(line.slice(25)).toBe(`WARN ${text}\n`);
  });

  it("goes on with the file when the terminal fails, and gives up a closed one", () => {
    const { target, append, out, err, stdout } = capture();
    // A full disk doesn't mark the terminal as closed, so the second call prints again. EPIPE does
    // mark it, but for stdout alone. That leaves four appends, two tries on stdout counting the
    // failed one, and one on stderr.
    out.mockImplementationOnce(failWith("ENOSPC"));
    target.info("fails");
    target.info("is tried again");
    stdout.emit("error", { code: "EPIPE" });
    target.info("is not");
    target.error("has a stream of its own");
    expect([append, out, err].map(({ mock }) => mock.calls.length)).toEqual([4, 2, 1]);
  });

  it("says on the terminal that the disk is full, and tries the file again", () => {
    const { target, append, out, err } = capture();
    append.mockImplementationOnce(failWith("ENOSPC"));
    target.info("first");
    target.info("second");
    expect(err).toHaveBeenCalledExactlyOnceWith(
      expect.stringContaining("Tolmira file logging failed Error: ENOSPC"),
    );
    // The line that missed the file still reaches the terminal.
    expect(out.mock.calls).toEqual([["first"], ["second"]]);
    expect(append).toHaveBeenCalledTimes(2);
  });
});
