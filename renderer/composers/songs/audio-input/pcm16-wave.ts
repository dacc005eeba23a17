import { createPcm16WaveHeader } from "../../../../shared/wave-header";

/** Few enough that the page goes on drawing between two slices. */
const FRAMES_PER_SLICE = 1 << 18;

/** A WAV of exactly `frameCount` frames: longer channels are cut, shorter ones end in silence. */
export async function encodePcm16Wav(
  channels: Float32Array[],
  sampleRateHz: number,
  frameCount: number,
) {
  if (channels.length === 0 || frameCount === 0) {
    throw new Error("WAV audio requires at least one channel of samples");
  }
  if (channels.some(({ length }) => length !== channels[0]?.length)) {
    throw new Error("WAV channels must share one frame count");
  }
  const parts: BlobPart[] = [createPcm16WaveHeader(sampleRateHz, channels.length, frameCount)];
  for (let start = 0; start < frameCount; start += FRAMES_PER_SLICE) {
    const end = Math.min(start + FRAMES_PER_SLICE, frameCount);
    parts.push(new Blob([interleave(channels, start, end)]));
    await nextTask();
  }
  return new Blob(parts, { type: "audio/wav" });
}

/** Not a timer: a window in the background gets only one of those a second. */
function nextTask() {
  const { port1, port2 } = new MessageChannel();
  return new Promise((resolve) => {
    port1.onmessage = resolve;
    port2.postMessage(null);
  }).finally(() => port1.close());
}

function interleave(channels: Float32Array[], startFrame: number, endFrame: number) {
  const samples = new Int16Array((endFrame - startFrame) * channels.length);
  channels.forEach((channel, index) => {
    writeChannel(channel.subarray(startFrame, endFrame), samples.subarray(index), channels.length);
  });
  return samples;
}

function writeChannel(source: Float32Array, target: Int16Array, stride: number) {
  for (let frame = 0; frame < source.length; frame++) {
    const value = source[frame] as number;
    const scaled = value < 0 ? Math.max(value, -1) * 32_768 : Math.min(value, 1) * 32_767;
    target[frame * stride] = Math.floor(scaled + 0.5);
  }
}
