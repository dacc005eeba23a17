/*
 * Runs whole jobs through the test engine, then changes the disk or the library setting under them
 * and checks what reading and deleting still allow. The cases cover damaged peaks, a move in
 * progress, an unplugged drive, a linked folder and a job that doesn't finish.
 */
import {
  closeSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { dirname } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { releaseLibraryRelocation, reserveLibraryRelocation } from "../../library/relocation-guard";
import { setSetting } from "../../storage/settings";
import { removableDrive } from "../../storage/testing/removable-drive";
import { generate, useTestEngine } from "../testing/test-engine";
import {
  deleteGeneratedAudio,
  getJobWaveformPeaksPath,
  openJobAudioFile,
  openJobWaveformPeaksFile,
  waitForInferenceJob,
} from "./job-audio";

const engine = useTestEngine();

const completedJob = async () => waitForInferenceJob((await generate()).id);

it("makes lost or damaged peaks again when they are asked for", async () => {
  const job = await completedJob();
  const path = `${job.outputPath}.peaks.dat`;
  const whole = readFileSync(path);

  rmSync(path);
  expect(await getJobWaveformPeaksPath(job.id)).toBe(path);
  expect(existsSync(path)).toBe(true);

  writeFileSync(path, "damaged");
  const file = await openJobWaveformPeaksFile(job.id);
  onTestFinished(() => closeSync(file.fd));
  // Reading by descriptor starts at its current position, so equal bytes also show that validation
  // left it at the start.
  expect(readFileSync(file.fd).equals(whole)).toBe(true);
});

it("still plays audio while the library moves, but writes nothing", async () => {
  const { id } = await completedJob();
  reserveLibraryRelocation();
  onTestFinished(releaseLibraryRelocation);
  // Audio opens outside `withLibraryWrite`, whereas peaks may need writing and so are refused
  // along with the deletion.
  closeSync((await openJobAudioFile(id)).fd);
  await expect(openJobWaveformPeaksFile(id)).rejects.toThrow("before reading generated audio.");
  await expect(deleteGeneratedAudio(id)).rejects.toThrow("before deleting generations.");
});

it("takes an empty mount point for a drive that is away, and lets its jobs be deleted", async () => {
  const drive = removableDrive();
  setSetting("activeLibraryStorageLocation", drive.base);
  const { id } = await completedJob();
  drive.unplug();
  // The path exists again but holds nothing, which a plain existence check would take for the
  // drive.
  mkdirSync(drive.base);
  await expect(generate()).rejects.toMatchObject({ status: 503, code: "storage_unavailable" });
  expect(readdirSync(drive.base)).toEqual([]);

  setSetting("activeLibraryStorageLocation", null);
  // The stored path now lies outside the active root, so only the row goes and no file is touched.
  await deleteGeneratedAudio(id);
  await expect(waitForInferenceJob(id)).rejects.toThrow("Job not found");
});

it("trusts no model folder that has become a link", async () => {
  const job = await completedJob();
  const folder = dirname(`${job.outputPath}`);
  renameSync(folder, `${folder}-moved`);
  // Every file can still be reached through the link, so nothing but the link check can refuse.
  symlinkSync(`${folder}-moved`, folder);
  await expect(deleteGeneratedAudio(job.id)).rejects.toThrow(
    "Stored inference path traverses a symlink",
  );
  await expect(generate()).rejects.toThrow("Stable Audio artifact directory traverses a symlink");
});

it("doesn't wait for a job for ever", async () => {
  engine.sidecar.holdNext();
  await expect(waitForInferenceJob((await generate()).id, 1)).rejects.toThrow(
    "Inference job timed out",
  );
});
