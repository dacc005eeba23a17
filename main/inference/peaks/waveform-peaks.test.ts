/*
 * Tests the peaks file of a WAV from end to end, on real files in a temporary folder. `take`
 * writes a WAV and returns functions bound to it that generate, validate and read its peaks. The
 * values are compared with a plain second calculation. Other tests damage the file, run scans side
 * by side, cancel them or change the WAV halfway, and then look at what is left in the folder.
 */
import { randomFillSync } from "node:crypto";
import * as fs from "node:fs";
import { dirname, join } from "node:path";
import { expect, it } from "vitest";
import { parseAudiowaveformBinary } from "../../../shared/peaks/audiowaveform";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { readWaveMetadata } from "../artifacts/wave-files";
import { waveBytes } from "../testing/wave-bytes";
import {
  ensureWaveformPeaks,
  type PeaksOptions,
  validateWaveformPeaksFile,
  WaveformPeakGenerationAbortedError,
} from "./waveform-peaks";

function take(bytes = waveBytes()) {
  const audioPath = join(temporaryFolder(), "take.wav");
  const peaksPath = `${audioPath}.peaks.dat`;
  fs.writeFileSync(audioPath, bytes);
  const metadata = readWaveMetadata(audioPath);
  return {
    audioPath,
    peaksPath,
    ensure: (options?: PeaksOptions) =>
      ensureWaveformPeaks(audioPath, peaksPath, metadata, options),
    validate: () => validateWaveformPeaksFile(peaksPath, metadata),
    // The values start after a header of 24 bytes.
    values: () => new Int8Array(fs.readFileSync(peaksPath).subarray(24)),
    files: () => fs.readdirSync(dirname(audioPath)),
  };
}

/** The rule, sample by sample. */
function plainPeaks(samples: Int16Array, channels: number, framesPerPoint: number) {
  // Nothing is rounded here because `Int8Array.from` drops the fraction: 258 gives 0.99997 and
  // becomes 0, while 259 gives 1.004 and becomes 1.
  const toByte = (value: number) => (value < 0 ? value / 256 : (value * 127) / 32_767);
  const values: number[] = [];
  for (let start = 0; start < samples.length; start += framesPerPoint * channels) {
    // `subarray` stops at the end, so the last point may hold fewer frames.
    const point = Array.from(samples.subarray(start, start + framesPerPoint * channels));
    for (let channel = 0; channel < channels; channel++) {
      const own = point.filter((_, index) => index % channels === channel);
      values.push(toByte(Math.min(...own)), toByte(Math.max(...own)));
    }
  }
  return Int8Array.from(values);
}

it("cuts samples to eight bits towards zero, in a file that the pages can read", async () => {
  const samples = [-32_768, -256, -255, 258, 259, 32_766, 32_767];
  const { ensure, values, peaksPath } = take(waveBytes(samples, { channelCount: 1 }));
  await ensure();
  // With seven points for seven frames, each sample is both the minimum and the maximum of its
  // point, so each value appears twice.
  expect([...values()]).toEqual([-128, -1, 0, 0, 1, 126, 127].flatMap((value) => [value, value]));
  expect(parseAudiowaveformBinary(new Uint8Array(fs.readFileSync(peaksPath)).buffer)).toMatchObject(
    {
      sample_rate: 44_100,
      channels: 1,
      length: 7,
    },
  );
});

// In these rows `samplesPerPixel` is the frame count divided by 65,536 and rounded up. The first
// row has 131,074 samples, two more than a chunk of `scanPeaks` can hold, so its last frame needs
// a second read. All rows but the second end in a point that isn't full: 900,001 / 14 is 64,285.8,
// which makes 64,286 points.
it.each([
  { frames: 65_537, channelCount: 2, samplesPerPixel: 2, length: 32_769 },
  { frames: 786_432, channelCount: 2, samplesPerPixel: 12, length: 65_536 },
  { frames: 900_001, channelCount: 2, samplesPerPixel: 14, length: 64_286 },
  { frames: 1_200_005, channelCount: 1, samplesPerPixel: 19, length: 63_159 },
])("finds every extreme of $frames frames of noise", async ({ frames, ...expected }) => {
  const { channelCount, samplesPerPixel } = expected;
  const noise = randomFillSync(new Int16Array(frames * channelCount));
  const { ensure, values } = take(waveBytes(noise, { channelCount }));
  expect(await ensure()).toMatchObject(expected);
  const plain = plainPeaks(noise, channelCount, samplesPerPixel);
  // The search yields -1 when no value differs, and a failure names the first wrong index instead
  // of printing both arrays.
  expect(values().findIndex((value, index) => value !== plain[index])).toBe(-1);
});

it("keeps the samples of scans apart that run side by side", async () => {
  await take().ensure();
  // 2 ** 21 samples take at least 16 chunks, so the two scans can alternate at their reads. Levels
  // -256 and -512 become -1 and -2, and a sample from the other scan would add a second value to
  // the set.
  const takes = [-256, -512].map((level) => take(waveBytes(new Int16Array(2 ** 21).fill(level))));
  await Promise.all(takes.map(({ ensure }) => ensure()));
  expect(takes.map(({ values }) => [...new Set(values())])).toEqual([[-1], [-2]]);
});

// Each entry damages one place: a header byte at offset 0, 4, 12, 16 or 20, the first minimum at
// offset 24, or the length of the file.
it.each<[string, (bytes: Buffer) => Buffer]>([
  ["not a regular audiowaveform file", (bytes) => bytes.subarray(0, 10)],
  ["unsupported format version", (bytes) => bytes.fill(1, 0, 1)],
  ["must use signed 8-bit values", (bytes) => bytes.fill(0, 4, 5)],
  ["source metadata does not match", (bytes) => bytes.fill(1, 20, 21)],
  ["resolution does not match", (bytes) => bytes.fill(2, 12, 13)],
  ["coverage does not match", (bytes) => bytes.fill(1, 16, 17)],
  ["byte length does not match", (bytes) => Buffer.concat([bytes, Buffer.of(0)])],
  ["minimum exceeds its maximum", (bytes) => bytes.fill(127, 24, 25)],
])("replaces a peaks file that is refused with: %s", async (message, damage) => {
  const { ensure, validate, peaksPath } = take();
  await ensure();
  const whole = fs.readFileSync(peaksPath);
  // `fill` writes in place, so the damage is done to a copy and `whole` stays fit for the last
  // comparison.
  fs.writeFileSync(peaksPath, damage(Buffer.from(whole)));
  // Shows that the file is refused for the expected reason before `ensure` replaces it.
  expect(validate).toThrow(message);
  await ensure();
  expect(fs.readFileSync(peaksPath).equals(whole)).toBe(true);
});

it("replaces a link without writing through it, once for all who ask, and then keeps the file", async () => {
  const { ensure, audioPath, peaksPath } = take();
  fs.symlinkSync(audioPath, peaksPath);
  // Both calls start before either is awaited. Getting the very same object shows that they shared
  // one result.
  const [first, second] = await Promise.all([ensure(), ensure()]);
  expect(second).toBe(first);
  // The link pointed at the WAV, so writing through it would have changed these bytes.
  expect(fs.readFileSync(audioPath).equals(waveBytes())).toBe(true);

  const { ino } = fs.lstatSync(peaksPath);
  await ensure();
  // A file that had been replaced would normally have another inode, even with equal content.
  expect(fs.lstatSync(peaksPath).ino).toBe(ino);
});

it.each([1, 3, 5])("leaves no file when it is cancelled at checkpoint %i", async (checkpoint) => {
  const { ensure, files } = take();
  let asked = 0;
  // Only the request with this number answers true, so the cancellation falls at a different stage
  // in each run.
  await expect(ensure({ shouldAbort: () => ++asked === checkpoint })).rejects.toThrow(
    WaveformPeakGenerationAbortedError,
  );
  // The whole folder is listed, so a leftover temporary file would fail the test too.
  expect(files()).toEqual(["take.wav"]);
});

it.each([
  ["WAV changed while generating waveform peaks", 4_000_000],
  ["WAV data changed while generating peaks", 100],
])("publishes nothing for a WAV that changes meanwhile: %s", async (message, newSize) => {
  const { ensure, files, audioPath } = take(waveBytes(900_000));
  let asked = 0;
  const shouldAbort = () => {
    // Cut to 100 bytes, the WAV gives `scanPeaks` a short read, which throws the second message.
    // At 4,000,000 bytes the reads stay full, and the change has to be noticed in another way.
    if (++asked === 3) fs.truncateSync(audioPath, newSize);
    // Never asks for cancellation, so the rejection comes from the changed WAV alone.
    return false;
  };
  await expect(ensure({ shouldAbort })).rejects.toThrow(message);
  expect(files()).toEqual(["take.wav"]);
});
