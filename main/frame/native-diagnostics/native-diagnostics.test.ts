/*
 * Covers the path of a sandbox warning from the system log to the app's own log: cutting output
 * into lines, parsing a line, reporting it with recent events, and running the observer process.
 * Console output is collected in `log`, which most of the later checks read. The clock and the
 * process list are supplied by the test, while the observer is a real shell script.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, it, vi } from "vitest";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { diagnosticView } from "./diagnostic-view";
import { NativeSandboxDiagnostics } from "./sandbox-diagnostics";
import {
  boundedDiagnosticLines,
  parseNativeSandboxWarning,
  SANDBOX_SUBSYSTEM,
  WARNING_PREFIX,
} from "./sandbox-warnings";
import { startNativeSandboxLog } from "./system-log";

const BUNDLE = "/Applications/Tolmira.app";
const NOON = Date.parse("2026-01-01T12:00:00Z");

/**
 * The default resource contains ": 2" itself, so the error number has to be taken from the last
 * colon. It also has a tab, which comes out as a space, and a trailing blank.
 */
function entry(change: object = {}, tail = `${BUNDLE}/Contents/a: 2/b\tc: 1 (Not permitted) `) {
  return JSON.stringify({
    subsystem: SANDBOX_SUBSYSTEM,
    eventMessage: WARNING_PREFIX + tail,
    processImagePath: `${BUNDLE}/Contents/MacOS/Tolmira`,
    processID: 7,
    threadID: 9,
    timestamp: "2026-01-01 13:00:00.000000+0100",
    ...change,
  });
}

let log: string[];
beforeEach(() => {
  log = [];
  for (const level of ["info", "warn"] as const) {
    vi.spyOn(console, level).mockImplementation((...parts) => void log.push(parts.join(" ")));
  }
  // Vitest runs a function returned from `beforeEach` as cleanup after the test.
  return () => vi.restoreAllMocks();
});

it("reads a warning", () => {
  expect(parseNativeSandboxWarning(entry(), BUNDLE)).toEqual({
    at: "2026-01-01T12:00:00.000Z",
    pid: 7,
    threadId: 9,
    resource: "Contents/a: 2/b c",
    processImage: "Contents/MacOS/Tolmira",
    errno: 1,
  });
});

// Besides broken fields, these cover a sibling folder whose name merely starts with the bundle's
// path, a resource that climbs out of the bundle through "..", and a message without an error
// number.
it.each([
  "{ broken",
  entry({ subsystem: "com.apple.other" }),
  entry({ processID: 0 }),
  entry({ timestamp: "teatime" }),
  entry({ processImagePath: `${BUNDLE}2/Tolmira` }),
  entry({}, `${BUNDLE}/../Other.app/file: 1`),
  entry({}, `${BUNDLE}/file`),
])("passes over line %#", (line) => {
  expect(parseNativeSandboxWarning(line, BUNDLE)).toBeNull();
});

it("joins lines across chunks, and drops one that is too long", () => {
  const lines: string[] = [];
  // The run of x spans three chunks, 16,386 characters in all, and is dropped without harming
  // "two" after it. The empty line is skipped, and "unfinished" is held back because no line break
  // has arrived.
  const chunks = ["on", "e\n\n", "x".repeat(16_384), "x", "x\ntwo\nunfinished"];
  chunks.forEach(boundedDiagnosticLines((line) => lines.push(line)));
  expect(lines).toEqual(["one", "two"]);
});

// The query never shows, and an item's id becomes ":id" while known words such as "editor" stay.
// "about:blank" parses with the path "blank", which is no known area.
it.each([
  ["http://127.0.0.1/", "/"],
  ["http://127.0.0.1/songs/1234/editor?variation=5678", "/songs/:id/editor"],
  ["http://127.0.0.1/instrument/jam", "/instrument/jam"],
  ["http://127.0.0.1/playlists", "other"],
  ["about:blank", "other"],
  ["", "unknown"],
])("shows %s as %s", (address, view) => {
  expect(diagnosticView(address)).toBe(view);
});

it("reports a flood once in five seconds, with the newest events and what follows", () => {
  let now = NOON;
  // The warnings are stamped at noon. Process 8 began a millisecond later, so its number must have
  // belonged to another process then, and 99 is not listed at all. That leaves the three warnings
  // from process 7.
  const processes = [
    { pid: 7, type: "Browser", creationTime: NOON - 1 },
    { pid: 8, type: "Tab", creationTime: NOON + 1 },
  ];
  const diagnostics = new NativeSandboxDiagnostics(
    BUNDLE,
    () => processes,
    undefined,
    () => now,
  );
  // Of 50 navigations the newest 40 are kept, so the first one reported is number 11.
  for (let contentsId = 1; contentsId <= 50; contentsId++)
    diagnostics.record({ event: "navigation", contentsId });
  for (const processID of [8, 99, 7, 7, 7]) diagnostics.receive(entry({ processID }));
  now += 4000;
  diagnostics.record({ event: "media-started" });
  // The clock is now 122 seconds past the first report. The second report must leave out the
  // navigations, which are that old, yet still list the start of media, which is 118 seconds old.
  // The pause comes too late to be logged as a follow-up.
  now += 118_000;
  diagnostics.record({ event: "media-paused" });
  diagnostics.receive(entry());

  // Each line is a prefix without spaces, then a space and JSON.
  const [first, followUp, second, ...more] = log.map((line) =>
    JSON.parse(line.slice(line.indexOf(" "))),
  );
  expect([
    first.recentEvents.length,
    first.recentEvents[0].contentsId,
    first.suppressedSinceLastReport,
  ]).toEqual([40, 11, 0]);
  expect([followUp.event, more]).toEqual(["media-started", []]);
  expect(second).toMatchObject({
    suppressedSinceLastReport: 2,
    recentEvents: [{ event: "media-started" }, { event: "media-paused" }],
  });
});

// In the first two cases the observer has ended before `stop` is called, so the last line still
// speaks of an unexpected end. In the third, the script prints "deaf" after setting its trap, so
// `stop` can't come before the signal is ignored.
it.each([
  {
    observer: "is missing",
    script: null,
    before: /observer unavailable.*"code":-2/s,
    after: /unexpectedly/,
  },
  {
    observer: "dies",
    script: "echo broken >&2; exit 3",
    before: /"code":3,"signal":null,"stderr":"broken/,
    after: /unexpectedly/,
  },
  {
    observer: "ignores SIGTERM",
    script: "trap '' TERM; echo deaf; sleep 600",
    before: /deaf/,
    after: /observer stopped$/,
  },
])("stops although the observer $observer", async ({ script, before, after }) => {
  const command = join(temporaryFolder(), "log");
  // Without a script the command doesn't exist, and starting it fails.
  if (script) writeFileSync(command, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  const observer = startNativeSandboxLog(command, BUNDLE, { receive: (line) => log.push(line) });
  await vi.waitFor(() => expect(log.join()).toMatch(before), 20_000);
  // Must resolve in all three cases, including the one where there was no process to end.
  await observer.stop();
  expect(log.at(-1)).toMatch(after);
});
