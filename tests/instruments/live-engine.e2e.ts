// The host's side of playing live, driven through the API and the bridge.
import { existsSync } from "node:fs";
import { expect, it } from "vitest";
import { isProcessAlive } from "../../main/frame/process-groups";
import { REQUESTS } from "../../main/generated-audio/testing/requests";
import { JAM_START, SMALL } from "../../main/inference/live/testing/requests";
import { loudestNote, peakOf } from "../../platform/live-helper/testing/performances";
import type { Application } from "../rig/application";
import { finishedSample, makeSample, requestSample } from "../rig/generations";
import { launch } from "../rig/launch";
import { hear, installLiveModel, LIVE, liveHelperOf, openInstrument, startLive } from "../rig/live";
import { scriptSidecar } from "../rig/sidecar-script";

/** Answers a look at what is left of the helper that plays now. */
function watchHelper(app: Application) {
  const helper = liveHelperOf(app);
  if (!helper) throw new Error("No helper is running.");
  return () => [
    ...(isProcessAlive(helper.pid) ? ["process"] : []),
    ...helper.files.filter(existsSync),
  ];
}

it("plays a session in place of generating, and leaves no helper when it stops or the host is killed", async () => {
  const app = await launch();
  await installLiveModel(app);
  const refusal = async (method: string, path: string, body?: unknown) =>
    (await app.api.request<{ error: string }>(method, path, body)).body.error;

  scriptSidecar(app, { jobs: [{ stall: true }] });
  const waiting = await requestSample(app);
  expect(await refusal("POST", LIVE, JAM_START)).toContain("Wait for finite inference jobs");
  scriptSidecar(app, {});
  await finishedSample(app, waiting);

  const session = await startLive(app, { ...JAM_START, mode: "solo" });
  expect(peakOf(await hear(app, 0.2))).toBe(0);
  await app.api.put(`${session}/notes`, { sequence: 0, notes: [69] });
  expect(loudestNote(await hear(app, 0.5))).toBe(69);

  expect(await refusal("POST", "/api/samples", REQUESTS.sample)).toMatch(/live/i);
  expect(await refusal("DELETE", `/api/models/${SMALL}`)).toBe(
    "Stop live inference before deleting a model.",
  );
  for (const store of ["Library", "Model"]) {
    expect(await app.mainWindow.evaluate(`electronAPI.reset${store}StorageLocation()`)).toEqual({
      status: "failed",
      message: expect.stringContaining("Stop the live instrument before changing"),
    });
  }
  const stopped = watchHelper(app);
  await app.api.delete(session);
  expect(stopped()).toEqual([]);
  await makeSample(app);

  await startLive(app, JAM_START);
  const orphaned = watchHelper(app);
  await app.kill();
  await expect.poll(orphaned).toEqual([]);
});

it("ends Jam's sound before Collider opens, and Collider's when the application quits", async () => {
  const app = await launch();
  await installLiveModel(app);
  await startLive(app, JAM_START);
  const jamHelper = watchHelper(app);
  const jam = await openInstrument(app, "jam");

  const opening = openInstrument(app, "collider");
  expect(await app.answerBox("Switch to Collider")).toContain("Jam is currently open.");
  await opening;
  expect(jamHelper()).toEqual([]);
  await expect.poll(() => jam.isClosed()).toBe(true);

  await (await opening).getByRole("button", { name: "Play Collider" }).waitFor();
  const colliderHelper = watchHelper(app);
  expect(await app.quit()).toBe(0);
  expect(colliderHelper()).toEqual([]);
});
