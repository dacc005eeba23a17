import { expect, it } from "vitest";
import { SelfTestHarness } from "../rig/self-test";

it("passes the editor's self-test, and leaves no process behind", async () => {
  const harness = new SelfTestHarness();
  const run = harness.editorSpike();
  await expect
    .poll(() => harness.markedProcesses())
    .toContainEqual(expect.stringContaining("--tolmira-editor-spike-marker="));

  const { status, result } = await run;
  expect(result).toEqual({ ok: true, renderer: expect.objectContaining({ editorMounts: 4 }) });
  expect(Object.values(result.renderer)).toHaveLength(52);
  expect(Object.values(result.renderer).filter((it) => it === false || it === null)).toEqual([]);
  expect([status, harness.markedProcesses()]).toEqual([0, []]);
});

it("fails the editor's self-test on a fixture of another length", async () => {
  const harness = new SelfTestHarness();
  const { status, result } = await harness.editorSpike({ frameCount: 30_000 });
  expect(result).toEqual({
    ok: false,
    error: "Editor spike renderer failed: Authenticated peaks do not match the audio fixture",
  });
  expect([status, harness.markedProcesses()]).toEqual([1, []]);
});
