/*
 * Checks what starting the engine makes of jobs and files that an earlier run left. Each test
 * stores jobs and writes files while the engine is stopped, starts it, and compares the status and
 * files that remain. The engine is therefore created with `started: false`, or recovery would run
 * before there was anything to find.
 */
import fs from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { expect, it, vi } from "vitest";
import { getDb } from "../../db/database";
import { sampleVariations } from "../../db/schema";
import { loggedErrors } from "../../frame/testing/logged-errors";
import { requireInferenceJob } from "../jobs/job-store";
import {
  ACCEPTED_BY_PROVIDER,
  ON_STABILITY,
  storedJob,
  storedVariation,
} from "../testing/stored-jobs";
import { generatedFiles, notices, useTestEngine } from "../testing/test-engine";
import { waveBytes } from "../testing/wave-bytes";

const engine = useTestEngine({ started: false });

const WHOLE = waveBytes(100);
/**
 * The same WAV cut off after 60 bytes, so its data ends too early.
 */
const TORN = WHOLE.subarray(0, 60);
const PUBLISHED = [".wav", ".wav.peaks.dat"];

/**
 * An error code hides the status, so a row can read `app_restarted` with no files after it.
 */
async function afterStart(job: { id: string }) {
  const { status, errorCode } = await requireInferenceJob(job.id);
  return [errorCode ?? status, ...generatedFiles(job)];
}

it("keeps the audio that the last run finished, and removes what it didn't", async () => {
  const running = { status: "running" } as const;
  const accepted = { ...running, ...ACCEPTED_BY_PROVIDER };
  // Each row holds a job, the path that gets the bytes, the bytes and the expected end. A whole
  // file at `tempOutputPath` counts only for the job at the provider, because
  // `publishRecoverableCloudPartial` passes over jobs that aren't billed. A cancelled job loses
  // even whole audio.
  const cases = [
    [await storedJob(running), "outputPath", WHOLE, ["completed", ...PUBLISHED]],
    [await storedJob(running), "outputPath", TORN, ["app_restarted"]],
    [await storedJob(running), "tempOutputPath", WHOLE, ["app_restarted"]],
    [await storedJob({ status: "cancelling" }), "outputPath", WHOLE, ["cancelled"]],
    [await storedJob(accepted, ON_STABILITY), "tempOutputPath", WHOLE, ["completed", ...PUBLISHED]],
  ] as const;
  for (const [job, file, bytes] of cases) fs.writeFileSync(job[file], bytes);

  await engine.start();
  expect(await Promise.all(cases.map(([job]) => afterStart(job)))).toEqual(
    cases.map((row) => row[3]),
  );
});

it("gives a variation the audio of its latest attempt only, without a notice", async () => {
  const { owner } = await storedVariation();
  const latest = await storedJob({ status: "running", attempt: 1 }, owner);
  const older = await storedJob({ status: "interrupted" }, owner);
  fs.writeFileSync(latest.outputPath, WHOLE);
  // 999 frames against 100, so the `sourceFrameCount` below tells which attempt was used.
  fs.writeFileSync(older.outputPath, waveBytes(999));

  await engine.start();
  expect((await requireInferenceJob(latest.id)).result).toEqual({
    outPath: latest.outputPath,
    bytes: WHOLE.length,
    seed: 7,
    recoveredAfterRestart: true,
  });
  // The older attempt isn't completed, yet its WAV stays on disk.
  expect(await afterStart(older)).toEqual(["interrupted", ".wav"]);
  expect(await getDb().select().from(sampleVariations)).toMatchObject([{ sourceFrameCount: 100 }]);
  expect(await notices()).toEqual([]);
});

it("lets no job's trouble reach another", async () => {
  const errors = loggedErrors();
  const interrupted = { status: "interrupted" } as const;
  const misplaced = await storedJob({ ...interrupted, outputPath: "/elsewhere/take.wav" });
  const withoutPeaks = await storedJob(interrupted);
  const sound = await storedJob(interrupted);
  for (const job of [withoutPeaks, sound]) fs.writeFileSync(job.outputPath, WHOLE);
  // A directory fails validation as a peaks file, and `rm` without `recursive` won't remove it, so
  // this job can't be finalized.
  fs.mkdirSync(`${withoutPeaks.outputPath}.peaks.dat`);

  await engine.start();
  expect(await afterStart(misplaced)).toEqual(["interrupted"]);
  expect(await afterStart(withoutPeaks)).toEqual(["artifact_finalization_failed", ".wav"]);
  expect(await afterStart(sound)).toEqual(["completed", ...PUBLISHED]);
  expect(errors).toHaveLength(2);
});

it("leaves a WAV alone that the system fails to read", async () => {
  const job = await storedJob({ status: "running" });
  fs.writeFileSync(job.outputPath, WHOLE);
  await whileUnreadable(job.outputPath, engine.start);
  // A read error doesn't prove that the audio is torn, so it mustn't lead to deletion.
  expect(await afterStart(job)).toEqual(["app_restarted", ".wav"]);
});

/** Permissions wouldn't do: they don't bind root. */
async function whileUnreadable(path: string, work: () => Promise<void>) {
  // Taken before the spy is set, or the mock would call itself.
  const { openSync } = fs;
  const open = vi.spyOn(fs, "openSync").mockImplementation((file, ...rest) => {
    if (file === path) throw Object.assign(new Error("Input/output error"), { code: "EIO" });
    return openSync(file, ...rest);
  });
  // Carries the patched function over to the named exports of `node:fs`. Modules that import
  // `openSync` by name would otherwise go on using the real one.
  syncBuiltinESMExports();
  try {
    await work();
  } finally {
    open.mockRestore();
    // Needed again after the restore, or those named imports would keep the mock in later tests.
    syncBuiltinESMExports();
  }
}
