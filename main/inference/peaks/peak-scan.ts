import type { FileHandle } from "node:fs/promises";
import type { WaveLayout } from "../artifacts/wave-files";

/** So few that even the first, which runs before the loop is compiled, holds nobody up. */
const MAX_CHUNK_SAMPLES = 2 ** 17;

/**
 * The 8-bit minimum and maximum of every point, channel by channel, of mono or stereo 16-bit PCM.
 * `checkpoint` may throw between two chunks.
 */
export async function scanPeaks(
  wave: FileHandle,
  { channelCount, frameCount, dataOffset }: WaveLayout,
  framesPerPoint: number,
  checkpoint: () => void,
): Promise<Int8Array> {
  const sampleCount = frameCount * channelCount;
  const pointSamples = framesPerPoint * channelCount;
  // Whole points only. A WAV holds at most 4 GiB, so a point is far smaller than a chunk.
  const buffer = new Int16Array(Math.floor(MAX_CHUNK_SAMPLES / pointSamples) * pointSamples);
  const values = new Int8Array(Math.ceil(frameCount / framesPerPoint) * channelCount * 2);
  for (let first = 0; first < sampleCount; first += buffer.length) {
    checkpoint();
    const samples = buffer.subarray(0, sampleCount - first);
    const { bytesRead } = await wave.read(samples, 0, samples.byteLength, dataOffset + first * 2);
    if (bytesRead !== samples.byteLength) {
      throw new Error("WAV data changed while generating peaks");
    }
    const firstValue = (first / framesPerPoint) * 2;
    scanPoints(samples, pointSamples, channelCount, values.subarray(firstValue));
  }
  return values;
}

function scanPoints(
  samples: Int16Array,
  pointSamples: number,
  channelCount: number,
  values: Int8Array,
) {
  let valueAt = 0;
  for (let start = 0; start < samples.length; start += pointSamples) {
    const end = Math.min(start + pointSamples, samples.length);
    for (let channel = 0; channel < channelCount; channel++) {
      let minimum = 32_767;
      let maximum = -32_768;
      for (let index = start + channel; index < end; index += channelCount) {
        const sample = samples[index] ?? 0;
        if (sample < minimum) minimum = sample;
        if (sample > maximum) maximum = sample;
      }
      values[valueAt++] = quantizePcm16(minimum);
      values[valueAt++] = quantizePcm16(maximum);
    }
  }
}

function quantizePcm16(sample: number) {
  return Math.trunc(sample < 0 ? sample / 256 : (sample * 127) / 32_767);
}
