/*
 * Tests the update routes together with a real UpdateController, whose driver and application
 * callbacks are mocks. Requests go through a served router, and since the routes answer before the
 * work ends, the tests wait for the controller's snapshot to reach the expected state. Covered are
 * refusals, failed and cancelled work, the order of an install, and the timed checks.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import type { UpdateRelease } from "../../shared/updates";
import { deferred } from "../frame/waiting";
import { UpdateController, type UpdateDriver } from "../services/updates/update-controller";
import { serveRouter } from "./testing/serve-router";
import { createUpdatesRouter } from "./updates";

const RELEASE: UpdateRelease = { version: "2.0.0", notes: "", bytes: 10 };

/**
 * By default the mocks succeed: a check finds RELEASE, and download, install and the restart
 * request go through. Tests override single calls with the Once variants, after which these
 * defaults apply again.
 */
async function updates({ supported = true } = {}) {
  const driver = {
    check: vi.fn<UpdateDriver["check"]>(async () => RELEASE),
    download: vi.fn<UpdateDriver["download"]>(async () => {}),
    install: vi.fn<UpdateDriver["install"]>(async () => {}),
  };
  const frame = {
    requestRestart: vi.fn(async () => true),
    beginRestart: vi.fn(),
    reportError: vi.fn(),
    recoverInstall: vi.fn(),
  };
  // A null driver is how the controller learns that updates are unsupported.
  const updater = new UpdateController({
    version: "1.0.0",
    driver: supported ? driver : null,
    ...frame,
  });
  const api = await serveRouter("/api/updates", createUpdatesRouter(updater));
  // Polls until the snapshot contains the given fields; fields left out of the state are not
  // compared.
  const reaches = (state: object) =>
    vi.waitFor(() => expect(updater.snapshot()).toMatchObject(state), 20_000);
  return { driver, frame, updater, api, reaches };
}

it.each([
  { supported: false, action: "check", error: "Updates cannot be checked in the current state." },
  {
    supported: false,
    action: "install",
    error: "Updates are available in the installed Apple Silicon app.",
  },
  { action: "download", error: "Check for an available update before downloading." },
  { action: "cancel", error: "No update download is running." },
  { action: "install", error: "Download and verify the update before restarting." },
])("refuses to $action: $error", async ({ supported, action, error }) => {
  // Rows without supported pass undefined, which takes the default of true.
  const { api } = await updates({ supported });
  expect(await api.post(`/${action}`, {})).toEqual({
    status: 409,
    body: { error, code: "update_conflict" },
  });
});

// An array row is spread into arguments, so each body needs its own wrapping array: [[]] sends an
// empty array.
it.each([[null], [[]], [{ force: true }]])("takes no parameters: %j", async (body) => {
  const { api, driver } = await updates();
  expect(await api.post("/check", body)).toMatchObject({
    status: 400,
    body: { code: "validation" },
  });
  expect(driver.check).not.toHaveBeenCalled();
});

it("forgets the release when a check fails, and keeps it when a download fails or is cancelled", async () => {
  const { api, driver, frame, reaches } = await updates();
  // Only the first check fails; the second falls back to the default and finds RELEASE.
  driver.check.mockRejectedValueOnce(new Error("away"));
  expect(await api.post("/check")).toMatchObject({ status: 202, body: { status: "checking" } });
  await reaches({ status: "error", release: null, checkedAt: null });
  await api.post("/check");
  await reaches({ status: "available", error: null, checkedAt: expect.any(String) });

  driver.download.mockRejectedValueOnce(new Error("cut"));
  await api.post("/download");
  await reaches({ status: "error", release: RELEASE, progress: null });

  // This download settles only when its signal is aborted, so it keeps running until the cancel
  // request below.
  driver.download.mockImplementationOnce((signal, progress) => {
    // After 120 and then NaN the snapshot must show 100, so neither an excessive percentage nor a
    // non-number gets through.
    for (const percent of [120, Number.NaN]) progress(percent);
    return new Promise((_resolve, reject) => signal.addEventListener("abort", reject));
  });
  await api.post("/download");
  await reaches({ status: "downloading", progress: 100, error: null });
  // A check during a download is a conflict and leaves the download running.
  expect((await api.post("/check")).status).toBe(409);
  await api.post("/cancel");
  await reaches({ status: "available", progress: null, error: null });
  // The failed check and the failed download are reported; the cancellation is not.
  expect(frame.reportError).toHaveBeenCalledTimes(2);
});

it("installs only after approval and shutdown, and recovers from a failure", async () => {
  const { api, driver, frame, updater, reaches } = await updates();
  await updater.check();
  updater.download();
  await reaches({ status: "downloaded" });

  // Three install attempts follow: the first is declined, the second rejects, and the third gets
  // the default true. A decline returns to "downloaded" without an error, while a rejection leaves
  // a message there.
  frame.requestRestart.mockResolvedValueOnce(false).mockRejectedValueOnce(new Error("no page"));
  expect((await api.post("/install")).body.status).toBe("installing");
  await reaches({ status: "downloaded", error: null });
  await api.post("/install");
  await reaches({
    status: "downloaded",
    error: "Tolmira could not prepare to restart. Try again.",
  });

  await api.post("/install");
  await vi.waitFor(() => expect(frame.beginRestart).toHaveBeenCalledOnce(), 20_000);
  // The approved restart is not enough: finishInstall throws until the updater has been stopped.
  expect(() => updater.finishInstall()).toThrow("No update restart was approved.");
  await updater.stop();
  driver.install.mockRejectedValueOnce(new Error("read-only"));
  updater.finishInstall();
  // The approval is spent by the first call, even though that install is about to fail.
  expect(() => updater.finishInstall()).toThrow("No update restart was approved.");
  await reaches({ status: "error", error: "The update could not be installed." });
  expect(frame.recoverInstall).toHaveBeenCalledOnce();
});

it("checks after 30 seconds and every four hours, unless it is busy, and downloads nothing", async () => {
  // The server starts on real timers; the fake ones must be in place before start() schedules its
  // checks.
  const { driver, updater } = await updates();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const slowCheck = deferred<null>();
  driver.check.mockResolvedValueOnce(RELEASE).mockReturnValueOnce(slowCheck.promise);
  updater.start();
  const checksAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return driver.check.mock.calls.length;
  };
  // Nothing runs at 29,999 ms, and the first check comes at 30,000. Twelve more hours hold three
  // intervals but add just one check, because that second check is still pending when the later
  // ones fall due.
  expect([
    await checksAfter(29_999),
    await checksAfter(1),
    await checksAfter(3 * 14_400_000),
  ]).toEqual([0, 1, 2]);

  await updater.stop();
  slowCheck.resolve(null);
  // After stop() no further check runs, and the late result no longer changes the status.
  expect([await checksAfter(14_400_000), updater.snapshot().status]).toEqual([2, "checking"]);
  expect(driver.download).not.toHaveBeenCalled();
});
