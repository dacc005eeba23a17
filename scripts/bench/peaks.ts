// The peaks file of the longest audio that a model makes, against a plain loop over its samples.
import { randomFillSync } from "node:crypto";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { open } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { setTimeout as delay } from "node:timers/promises";
import { readPcm16WaveLayout } from "../../main/inference/artifacts/wave-files";
import { generateWaveformPeaksFile } from "../../main/inference/peaks/waveform-peaks";
import { waveBytes } from "../../main/inference/testing/wave-bytes";
import { compare, printRatio } from "./support/measure";

const folder = mkdtempSync(join(tmpdir(), "tolmira-bench-"));
const audioPath = join(folder, "take.wav");
try {
  // Two interleaved channels of 380 s at 44,100 Hz make 33,516,000 samples, or 67,032,000 bytes.
  const noise = randomFillSync(new Int16Array(380 * 44_100 * 2));
  writeFileSync(audioPath, waveBytes(noise), { flush: true });
  const layout = readPcm16WaveLayout(audioPath);
  const peaks = () => generateWaveformPeaksFile(audioPath, `${audioPath}.peaks.dat`, layout);
  // An untimed run comes first, because the plain loop needs the point width that it answers to
  // scan points of the same size.
  const { samplesPerPixel } = await peaks();
  const plain = () => plainLoop(layout.dataOffset, samplesPerPixel);
  const times = await compare({ peaks, plain }, 7);
  printRatio("The peaks of 380 s against a plain loop", times.peaks, times.plain, 1.5);

  // A busy machine holds up an idle loop too.
  const idle = await longestTurnMs(() => delay(times.peaks));
  // What an idle loop shows anyway is taken off: with 2 ms idle and 6 ms at work, 4 ms count as
  // held.
  const held = (await longestTurnMs(peaks)) - idle;
  printRatio("How long the event loop is held at most", held, 5, 1);
} finally {
  rmSync(folder, { recursive: true });
}

/** Of the best of seven runs: chance stretches a turn of each, but never the same one. */
async function longestTurnMs(work: () => Promise<unknown>) {
  const longest: number[] = [];
  for (let run = 0; run < 7; run++) {
    // The function exists only when Node exposes its collector; otherwise the call is skipped.
    globalThis.gc?.();
    const turns = monitorEventLoopDelay({ resolution: 1 });
    turns.enable();
    await work();
    turns.disable();
    // The histogram counts in nanoseconds.
    longest.push(turns.max / 1e6);
  }
  return Math.min(...longest);
}

async function plainLoop(dataOffset: number, framesPerPoint: number) {
  // The buffer holds whole points, so that none is split between two reads. At 1,000 frames a
  // point, 262 points fit into 2 ** 18 frames, which gives 262,000 frames or 524,000 samples.
  const samples = new Int16Array(Math.floor(2 ** 18 / framesPerPoint) * framesPerPoint * 2);
  const extremes: number[] = [];
  const file = await open(audioPath);
  for (let position = dataOffset; ; position += samples.byteLength) {
    const { bytesRead } = await file.read(samples, 0, samples.byteLength, position);
    if (bytesRead === 0) break;
    // The last read can be shorter than the buffer, whose tail then still holds samples of the
    // read before.
    scan(samples.subarray(0, bytesRead / 2), framesPerPoint * 2, extremes);
  }
  await file.close();
}

function scan(samples: Int16Array, pointSamples: number, extremes: number[]) {
  for (let start = 0; start < samples.length; start += pointSamples) {
    const end = Math.min(start + pointSamples, samples.length);
    for (let channel = 0; channel < 2; channel++) {
      // Both start at the opposite end of the range, so the first sample replaces them. Index
      // steps by two to stay in one channel.
      let minimum = 32_767;
      let maximum = -32_768;
      for (let index = start + channel; index < end; index += 2) {
        const sample = samples[index] ?? 0;
        if (sample < minimum) minimum = sample;
        if (sample > maximum) maximum = sample;
      }
      extremes.push(minimum, maximum);
    }
  }
}
