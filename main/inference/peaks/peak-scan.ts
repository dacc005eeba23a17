import type { FileHandle } from "node:fs/promises";
import type { WaveLayout } from "../artifacts/wave-files";
import {
  createLaneScanner,
  FOLDED_LANES,
  LANES,
  type LaneScanner,
  MAXIMA_AT,
  MINIMA_AT,
  SAMPLES_AT,
} from "./lane-extremes";

const READ_CHUNK_BYTES = 1024 * 1024;
const MAX_CHUNK_SAMPLES = READ_CHUNK_BYTES / Int16Array.BYTES_PER_ELEMENT;

/** Left by the last scan. With fresh memory, the arithmetic takes several times as long. */
let spareScanner: LaneScanner | undefined;

/**
 * The 8-bit minimum and maximum of every point, channel by channel, of mono or stereo 16-bit PCM.
 * Holds two chunks, one being scanned while the next is read; `checkpoint` may throw between them.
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
  const chunkSamples = Math.floor(MAX_CHUNK_SAMPLES / pointSamples) * pointSamples;
  const scanner = spareScanner ?? createLaneScanner(2 * MAX_CHUNK_SAMPLES);
  spareScanner = undefined;
  const values = new Int8Array(Math.ceil(frameCount / framesPerPoint) * channelCount * 2);

  async function readChunk(index: number): Promise<Chunk | null> {
    const first = index * chunkSamples;
    const count = Math.min(chunkSamples, sampleCount - first);
    if (count <= 0) return null;
    const start = SAMPLES_AT + (index % 2) * chunkSamples;
    const target = new Uint8Array(scanner.memory.buffer, start * 2, count * 2);
    const { bytesRead } = await wave.read(target, 0, target.length, dataOffset + first * 2);
    if (bytesRead !== target.length) throw new Error("WAV data changed while generating peaks");
    return { start, end: start + count, firstValue: (first / pointSamples) * channelCount * 2 };
  }

  let chunk = await readChunk(0);
  for (let index = 1; chunk; index++) {
    checkpoint();
    const next = readChunk(index);
    scanChunk(scanner, chunk, pointSamples, channelCount, values);
    chunk = await next;
  }
  spareScanner = scanner;
  return values;
}

/** `start` and `end` count samples in the scanner's memory. */
interface Chunk {
  start: number;
  end: number;
  firstValue: number;
}

function scanChunk(
  { memory, fold }: LaneScanner,
  chunk: Chunk,
  pointSamples: number,
  channelCount: number,
  values: Int8Array,
) {
  let valueAt = chunk.firstValue;
  for (let start = chunk.start; start < chunk.end; start += pointSamples) {
    const end = Math.min(start + pointSamples, chunk.end);
    const isFolded = end - start >= LANES;
    if (isFolded) fold(start, end - LANES);

    // Either way, a few candidates are left in which the channels alternate.
    const minimaAt = isFolded ? MINIMA_AT : start;
    const maximaAt = isFolded ? MAXIMA_AT : start;
    const candidates = isFolded ? FOLDED_LANES : end - start;
    for (let channel = 0; channel < channelCount; channel++) {
      let minimum = 32_767;
      let maximum = -32_768;
      for (let index = channel; index < candidates; index += channelCount) {
        minimum = Math.min(minimum, memory[minimaAt + index] ?? 0);
        maximum = Math.max(maximum, memory[maximaAt + index] ?? 0);
      }
      values[valueAt++] = quantizePcm16(minimum);
      values[valueAt++] = quantizePcm16(maximum);
    }
  }
}

function quantizePcm16(sample: number) {
  return Math.trunc(sample < 0 ? sample / 256 : (sample * 127) / 32_767);
}
