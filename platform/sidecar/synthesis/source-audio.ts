import { readFileSync } from "node:fs";
import { chunkOf } from "../../synthesis/wave-chunks";

/** A sound that a song is to follow. */
export interface SourceAudio {
  /** The channels' samples, frame by frame. */
  samples: Int16Array;
  channelCount: number;
  sampleRateHz: number;
  /** Its loudness beside that of the music. */
  levelDb: number;
}

/** Reads a mono or stereo 16-bit WAV. The lower `sigmaMax`, the more of it is heard. */
export function readSourceAudio(path: string, sigmaMax: number): SourceAudio {
  const wave = readFileSync(path);
  const format = chunkOf(wave, "fmt ");
  const data = chunkOf(wave, "data");
  const isPcm16 =
    format && format.length >= 16 && format.readUInt16LE(0) === 1 && format.readUInt16LE(14) === 16;
  const channelCount = isPcm16 ? format.readUInt16LE(2) : 0;
  if (!format || !data || data.length < 4 || channelCount < 1 || channelCount > 2) {
    throw new Error("The audio input is not a mono or stereo 16-bit WAV.");
  }
  return {
    samples: new Int16Array(data.buffer, data.byteOffset, data.length >> 1),
    channelCount,
    sampleRateHz: format.readUInt32LE(4),
    // A trace at 0.98, the loudest voice at 0.8, and below that ever more in front.
    levelDb: 3 + (0.8 - sigmaMax) * (sigmaMax > 0.8 ? 140 : 15),
  };
}
