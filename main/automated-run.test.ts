import { readFileSync, statSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterEach, expect, it, vi } from "vitest";
import { app } from "#desktop";
import { temporaryFolder } from "../tests/setup/temporary-folder";
import { AutomatedRun, applyTestSwitches } from "./automated-run";
import { finishAutomatedRun } from "./automated-run-end";

const MARKER = "ab".repeat(16);
const MISMATCH = "Automated test process marker does not match its private input";

afterEach(() => {
  vi.restoreAllMocks();
});

function smokeRun() {
  const tempRoot = temporaryFolder();
  const resultPath = join(tempRoot, "out", "result.json");
  const input = { hfToken: "hf_secret", processMarker: MARKER, tempRoot, resultPath };
  return {
    ...input,
    input,
    run: new AutomatedRun(input),
    exit: vi.spyOn(app, "exit").mockReturnValue(),
    result: () => JSON.parse(readFileSync(resultPath, "utf8")),
  };
}

it.each([
  [[], MISMATCH],
  [["--tolmira-release-smoke-marker", "cd".repeat(16)], MISMATCH],
  [[`--tolmira-release-smoke-marker=${MARKER}`], MISMATCH],
  [["--tolmira-editor-spike-marker", MARKER], MISMATCH],
  [
    ["--tolmira-release-smoke-marker", MARKER, "--onboarding-test-root"],
    "Onboarding test and automated test modes cannot be combined.",
  ],
])("refuses a release smoke run with %j", (switches, sentence) => {
  const { input, tempRoot } = smokeRun();
  const path = join(tempRoot, "input.json");
  writeFileSync(path, JSON.stringify(input), { mode: 0o600 });
  expect(() => applyTestSwitches(["--release-smoke-input", path, ...switches])).toThrow(sentence);
});

it("writes a private result, without the token or the root, however long the error", () => {
  const { run, tempRoot, resultPath, result, exit } = smokeRun();
  run.fail(new Error(`hf_secret in ${tempRoot}/a; `.repeat(100)));
  const error = "[redacted-token] in [temp-root]/a; ".repeat(100).slice(0, 2000);
  expect([result(), exit.mock.calls]).toEqual([{ ok: false, error }, [[1]]]);
  const modes = [dirname(resultPath), resultPath].map((path) => statSync(path).mode & 0o777);
  expect(modes).toEqual([0o700, 0o600]);
});

it("ends with status 1 when a passing run can't write its result", () => {
  const { run, resultPath, exit } = smokeRun();
  writeFileSync(dirname(resultPath), "in the way");
  run.pass({});
  expect(exit.mock.calls).toEqual([[1]]);
});

it("fails a passing run whose shutdown fails, once everything has stopped", async () => {
  const { run, result, exit } = smokeRun();
  const retry = vi.fn(async () => expect(exit).not.toHaveBeenCalled());
  await finishAutomatedRun(
    run,
    { name: "release smoke", needsSidecar: true, verify: async () => ({}) },
    { shutdown: () => Promise.reject(new Error("Still running")), retry },
  );
  expect(retry).toHaveBeenCalledWith("Retrying release smoke shutdown");
  expect([result(), exit.mock.calls]).toEqual([{ ok: false, error: "Still running" }, [[1]]]);
});
