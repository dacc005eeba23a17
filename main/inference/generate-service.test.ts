import { writeFileSync } from "node:fs";
import { describe, expect, it, vi } from "vitest";
import type { DiskSpaceStatus } from "../../shared/disk-space";
import { loggedErrors } from "../frame/testing/logged-errors";
import { deferred } from "../frame/waiting";
import { REGISTERED_KINDS } from "../generated-audio/registered-kinds";
import { setSettings } from "../storage/settings";
import { removableDrive } from "../storage/testing/removable-drive";
import { deleteGeneratedAudio } from "./artifacts/job-audio";
import type { EngineOptions } from "./engine";
import {
  beginInferenceShutdown,
  getInferenceQueueStatus,
  recoverInferenceQueue,
  shutdownInferenceService,
  verifyInferenceService,
  whenLibraryIsReady,
} from "./generate-service";
import { hasFiniteInferenceAdmissions } from "./inference-lease";
import { listInferenceJobs, requireInferenceJob } from "./jobs/job-store";
import { retryInferenceJobAsNew } from "./retry";
import { failRenamesTo, turnReadOnly } from "./testing/failing-disk";
import { fail, succeed } from "./testing/fake-sidecar";
import { storedJob } from "./testing/stored-jobs";
import {
  ended,
  eventually,
  generate,
  generatedFiles,
  notices,
  useTestEngine,
} from "./testing/test-engine";
import { waveBytes } from "./testing/wave-bytes";

const engine = useTestEngine({ started: false });

const statusOf = async ({ id }: { id: string }) => (await requireInferenceJob(id)).status;

async function startRendering(options?: Partial<EngineOptions>) {
  await engine.start(options);
  const held = engine.sidecar.holdNext();
  const running = await generate();
  await held.started;
  return { running, waiting: await generate(), finish: held.finish };
}

it("tries a pass again that has failed", async () => {
  const errors = loggedErrors();
  const reconcileAll = vi.fn(async () => {});
  const { waiting, finish } = await startRendering({
    kinds: REGISTERED_KINDS.map((kind) => ({ ...kind, reconcileAll })),
  });
  reconcileAll.mockRejectedValueOnce(new Error("Once")).mockRejectedValueOnce(new Error("Twice"));
  finish();
  expect((await ended(waiting)).status).toBe("completed");
  expect(errors.filter((line) => line.includes("Inference queue pump failed"))).toHaveLength(2);
});

describe("a paused queue", () => {
  async function pause() {
    const { running, waiting, finish } = await startRendering();
    engine.sidecar.canStart = false;
    finish(fail("worker_stuck"));
    await ended(running);
    await eventually(async () =>
      expect(await notices()).toEqual([
        { title: "Generation paused", message: expect.stringContaining("is unavailable") },
      ]),
    );
    engine.sidecar.canStart = true;
    return waiting;
  }

  it("goes on by itself when the sidecar can be started again", async () => {
    const { waiting, finish } = await startRendering();
    finish(fail("worker_stuck"));
    expect((await ended(waiting)).status).toBe("completed");
    expect(await notices()).toEqual([]);
  });

  it("keeps its jobs, and refuses new ones, until the sidecar is verified", async () => {
    const waiting = await pause();
    engine.sidecar.canStart = false;
    await expect(verifyInferenceService()).rejects.toThrow("not ready");
    await expect(generate()).rejects.toMatchObject({ status: 503, code: "inference_unavailable" });
    expect(await listInferenceJobs()).toMatchObject([{ status: "queued" }, { status: "failed" }]);
    expect(hasFiniteInferenceAdmissions()).toBe(false);

    engine.sidecar.canStart = true;
    await verifyInferenceService();
    expect((await ended(waiting)).status).toBe("completed");
  });

  it("comes back with the next requests, which share one restart", async () => {
    const waiting = await pause();
    const restart = vi.spyOn(engine.sidecar, "retrySidecar");
    for (const job of [waiting, ...(await Promise.all([generate(), generate()]))]) {
      expect((await ended(job)).status).toBe("completed");
    }
    expect(restart).toHaveBeenCalledOnce();
  });
});

describe("a forced restart", () => {
  it("joins the start that a status request has begun", async () => {
    await engine.start();
    const restart = vi.spyOn(engine.sidecar, "retrySidecar");
    const loaded = deferred();
    const start = engine.sidecar.startSidecar.bind(engine.sidecar);
    vi.spyOn(engine.sidecar, "startSidecar").mockImplementation(() => loaded.promise.then(start));
    const answers = Promise.all([verifyInferenceService(), recoverInferenceQueue({ force: true })]);
    setImmediate(loaded.resolve);
    await answers;
    expect(restart).not.toHaveBeenCalled();
  });

  it("leaves the new sidecar and the queue alone when the job that it ended fails", async () => {
    await engine.start();
    const held = engine.sidecar.holdNext();
    const job = await generate();
    await held.started;
    await recoverInferenceQueue({ force: true });
    vi.spyOn(engine.sidecar, "getSidecarJob").mockRejectedValue(new Error("Unknown job"));
    expect((await ended(job)).status).toBe("interrupted");
    expect(getInferenceQueueStatus().dispatchPaused).toBe(false);
    expect(engine.sidecar.state).toBe("ready");
  });
});

describe("a drive that leaves under a job", () => {
  function libraryOnDrive() {
    const drive = removableDrive();
    setSettings({ libraryStorageLocation: drive.base, activeLibraryStorageLocation: drive.base });
    return drive;
  }

  it.each([
    { when: "before it is published", work: succeed() },
    { when: "while the worker writes", work: fail("worker_failed", "No such file or directory") },
  ])("holds it $when, and makes it on its return", async ({ work }) => {
    const drive = libraryOnDrive();
    const { running, finish } = await startRendering();
    finish(async (submission) => {
      const end = await work(submission);
      drive.unplug();
      return end;
    });
    await eventually(async () =>
      expect(await notices()).toEqual([
        { title: "Generation paused", message: expect.stringContaining("Reconnect the drive") },
      ]),
    );
    expect(await statusOf(running)).toBe("queued");
    drive.plugIn();
    expect((await ended(running)).status).toBe("completed");
    expect(generatedFiles(running)).toEqual([".wav", ".wav.peaks.dat"]);
  });

  it("has what the worker had written removed by the next start", async () => {
    const drive = libraryOnDrive();
    const { running } = await startRendering();
    drive.unplug();
    await shutdownInferenceService();
    drive.plugIn();
    expect(generatedFiles(running)).toEqual([".partial"]);
    await engine.start();
    expect(generatedFiles()).toEqual([]);
  });

  it("keeps audio that was published, and pauses nothing", async () => {
    const drive = libraryOnDrive();
    await engine.start();
    failRenamesTo(".peaks.dat", "EIO", drive.unplug);
    const job = await ended(await generate());
    drive.plugIn();
    expect([job.errorCode, getInferenceQueueStatus().dispatchPaused]).toEqual([
      "artifact_finalization_failed",
      false,
    ]);
    expect(generatedFiles(job)).toContain(".wav");
  });
});

it("waits for a drive that turns read-only, and names it to whoever asks or deletes", async () => {
  const { running, finish } = await startRendering();
  const finished = await storedJob({ status: "completed" });
  const published = await storedJob({
    status: "interrupted",
    errorCode: "artifact_finalization_failed",
  });
  for (const { outputPath } of [finished, published]) writeFileSync(outputPath, waveBytes());
  const drive = turnReadOnly();
  const message = expect.stringContaining("cannot write to the library location ~/Tolmira/Library");
  finish(fail("worker_failed", "Read-only file system"));
  await eventually(async () =>
    expect(await notices()).toEqual([{ title: "Generation paused", message }]),
  );
  for (const work of [
    generate,
    () => retryInferenceJobAsNew(published.id),
    () => deleteGeneratedAudio(finished.id),
  ]) {
    await expect(work()).rejects.toMatchObject({ status: 503, message });
  }
  expect(generatedFiles(finished)).toEqual([".wav"]);
  drive.mend();
  expect((await ended(running)).status).toBe("completed");
});

describe("free space", () => {
  it("holds queued work with one notice while it is short, and lets it go by itself", async () => {
    let tier: DiskSpaceStatus["tier"] = "ok";
    const diskSpace = vi.fn(() => ({ tier, freeBytes: 1 }));
    const { waiting, finish } = await startRendering({ diskSpace });
    tier = "critical";
    diskSpace.mockClear();
    finish();
    await eventually(() => expect(diskSpace.mock.calls.length).toBeGreaterThan(3));
    await expect(generate()).rejects.toMatchObject({ status: 507, freeBytes: 1 });
    expect(await statusOf(waiting)).toBe("queued");
    expect(await notices()).toEqual([
      { title: "Generation paused", message: expect.stringContaining("Free up space") },
    ]);

    tier = "low";
    expect((await ended(waiting)).status).toBe("completed");
  });

  it("stops nothing when it can't be read", async () => {
    await engine.start({ diskSpace: () => expect.unreachable("No statfs") });
    expect((await ended(await generate())).status).toBe("completed");
  });
});

describe("with the library's drive away at the start", () => {
  async function leaveWorkOnADrive() {
    const drive = removableDrive();
    setSettings({ libraryStorageLocation: drive.base, activeLibraryStorageLocation: drive.base });
    const published = await storedJob({ status: "running" });
    const halfDeleted = await storedJob({ status: "completed" });
    writeFileSync(published.outputPath, waveBytes());
    writeFileSync(`${halfDeleted.outputPath}.deleting-1`, waveBytes());
    return { drive, published, halfDeleted };
  }

  it("says why nothing happens, loses nothing, and goes on when the drive is back", async () => {
    const { drive, published, halfDeleted } = await leaveWorkOnADrive();
    const waiting = await storedJob();
    drive.unplug();
    await engine.start();
    const libraryIsReady = whenLibraryIsReady();

    for (const work of [
      generate,
      verifyInferenceService,
      () => deleteGeneratedAudio(halfDeleted.id),
    ]) {
      await expect(work()).rejects.toMatchObject({ status: 503, code: "storage_unavailable" });
    }
    await eventually(async () =>
      expect(await notices()).toEqual([
        { title: "Generation paused", message: expect.stringContaining("Reconnect the drive") },
      ]),
    );
    expect([await statusOf(published), await statusOf(waiting)]).toEqual(["interrupted", "queued"]);
    expect(engine.sidecar.state).toBe("stopped");

    drive.plugIn();
    await libraryIsReady;
    await ended(waiting);
    expect(await statusOf(published)).toBe("completed");
    expect(generatedFiles(halfDeleted)).toEqual([".wav"]);
  });

  it("settles the files before the first request that finds the drive back", async () => {
    const { drive, published } = await leaveWorkOnADrive();
    drive.unplug();
    await engine.start();
    drive.plugIn();
    await deleteGeneratedAudio(published.id);
    expect(generatedFiles(published)).toEqual([]);
  });
});

describe("quitting", () => {
  const QUIT = { status: "cancelled", errorCode: "app_quit" };

  it("cancels running and waiting work, leaves no file and may be repeated", async () => {
    await startRendering();
    await shutdownInferenceService();
    await shutdownInferenceService();
    expect(await listInferenceJobs()).toMatchObject([QUIT, QUIT]);
    expect(generatedFiles()).toEqual([]);
    await expect(generate()).rejects.toThrow("Inference service is shutting down");
  });

  it("doesn't blame the sidecar whose start it broke off", async () => {
    await engine.start();
    const brokenOff = deferred();
    const start = vi
      .spyOn(engine.sidecar, "startSidecar")
      .mockImplementation(() => brokenOff.promise.then(() => expect.unreachable("Cancelled")));
    await generate();
    await eventually(() => expect(start).toHaveBeenCalled());
    beginInferenceShutdown();
    brokenOff.resolve();
    await eventually(() => expect(getInferenceQueueStatus().activeJobId).toBeNull());
    await shutdownInferenceService();
    expect(await listInferenceJobs()).toMatchObject([QUIT]);
  });

  /** The executor waits for an answer about its job until `killed` is resolved. */
  async function fallSilent(options?: Partial<EngineOptions>) {
    await startRendering(options);
    const killed = deferred();
    const poll = vi
      .spyOn(engine.sidecar, "getSidecarJob")
      .mockImplementation(() => killed.promise.then(() => expect.unreachable("Killed")));
    vi.spyOn(engine.sidecar, "cancelSidecarJob").mockRejectedValue(new Error("Timed out"));
    await eventually(() => expect(poll).toHaveBeenCalled());
    return killed;
  }

  it("ends a silent sidecar instead of waiting for it", async () => {
    const killed = await fallSilent();
    vi.spyOn(engine.sidecar, "stopSidecar").mockImplementation(async () => killed.resolve());
    await shutdownInferenceService();
    expect(await listInferenceJobs()).toMatchObject([QUIT, QUIT]);
    expect(generatedFiles()).toEqual([]);
  });

  it("gives up waiting for a job that even this doesn't end", async () => {
    const killed = await fallSilent({ timing: { shutdownWaitMs: 20 } });
    await expect(shutdownInferenceService()).rejects.toThrow(
      "Inference dispatcher did not stop before shutdown timeout",
    );
    killed.resolve();
    await eventually(shutdownInferenceService);
    expect(await listInferenceJobs()).toMatchObject([QUIT, QUIT]);
  });
});
