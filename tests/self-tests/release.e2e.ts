import { existsSync, mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { claimInstanceLock } from "../../platform/desktop/chromium/single-instance";
import { ModelHub } from "../../platform/model-hub/hub";
import { userDataOf } from "../rig/host-process";
import { SelfTestHarness } from "../rig/self-test";
import { scriptSidecar } from "../rig/sidecar-script";

it("passes the release's self-test, and shows its token only to Stable Audio's downloads", async () => {
  const hub = await ModelHub.start();
  onTestFinished(() => hub.close());
  const harness = new SelfTestHarness();
  const { status, result } = await harness.releaseSmoke({
    env: { TOLMIRA_MODEL_HUB_URL: hub.url },
  });

  expect(result.error).toBeUndefined();
  expect(result).toMatchObject({
    ok: true,
    offline: { status: "completed" },
    cancellation: { status: "cancelled" },
    coexistence: { titleEvaluation: { length: 4 } },
    renderer: { apiHealthy: true, rendererMounted: true },
  });
  expect([status, harness.markedProcesses(), harness.filesWithToken()]).toEqual([0, [], []]);
  const tokensFor = (repository: RegExp) =>
    new Set(hub.requests.filter(({ path }) => repository.test(path)).map(({ token }) => token));
  expect(tokensFor(/stable-audio/i)).toEqual(new Set([harness.hfToken]));
  expect(tokensFor(/qwen/i)).toEqual(new Set([undefined]));
  expect(tracesInHome(harness)).toEqual([]);
});

it("fails the release's self-test on a title that names a decade", async () => {
  const harness = new SelfTestHarness();
  const reply = JSON.stringify({ titleCandidates: ["Low Tide", "Back to the 90s", "Open Road"] });
  scriptSidecar(harness, { jobs: [{ promptIncludes: "hard trap beat", reply }] });
  const { status, result } = await harness.releaseSmoke();
  expect(result).toEqual({
    ok: false,
    error: `Qwen 4B title evaluation returned a metadata-style title: ${reply}`,
  });
  expect([status, harness.markedProcesses(), harness.filesWithToken()]).toEqual([1, [], []]);
});

it("reports a start that fails, without waiting at a box", async () => {
  const harness = new SelfTestHarness();
  mkdirSync(harness.userData, { mode: 0o700 });
  writeFileSync(join(harness.userData, "pglite"), "in the way");
  expect(await harness.releaseSmoke()).toMatchObject({
    status: 1,
    result: { ok: false, error: expect.stringContaining("[temp-root]/user-data/") },
  });
});

it("fails a run that is called off, however early", async () => {
  const harness = new SelfTestHarness();
  const [run] = await Promise.all([harness.releaseSmoke(), harness.callOff()]);
  expect(run).toMatchObject({ status: 1, result: { ok: false } });
});

it("fails a run that is called off while its job hangs", async () => {
  const harness = new SelfTestHarness();
  scriptSidecar(harness, { jobs: [{ stall: true }] });
  const sockets = join(harness.tempRoot, "s");
  const jobIsRunning = () =>
    existsSync(sockets) && readdirSync(sockets).some((name) => name.endsWith(".worker.pid"));
  const [run] = await Promise.all([harness.releaseSmoke(), harness.callOff(jobIsRunning)]);
  expect(run).toMatchObject({ status: 1, result: { ok: false } });
  expect(harness.markedProcesses()).toEqual([]);
});

it("reports that another instance has its profile", async () => {
  const harness = new SelfTestHarness();
  claimInstanceLock(harness.userData, () => {});
  expect(await harness.releaseSmoke()).toMatchObject({
    status: 1,
    result: { ok: false, error: "Another Tolmira instance is running" },
  });
});

it("ends a refused launch with its sentence, and without a result", async () => {
  const harness = new SelfTestHarness();
  expect(await harness.releaseSmoke({ args: ["--editor-spike-input"] })).toEqual({
    status: 1,
    result: null,
    output: "Release smoke and editor spike modes are mutually exclusive\n",
  });
  expect(tracesInHome(harness)).toEqual([]);
});

function tracesInHome({ home }: SelfTestHarness) {
  const places = [
    userDataOf(home),
    join(home, "Tolmira", "Library"),
    join(home, "Tolmira", "Models"),
  ];
  return places.filter(existsSync);
}
