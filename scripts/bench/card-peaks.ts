// From the bytes of the largest peaks file to the amplitudes that a card draws.
import { normalizedPeakAmplitudes } from "../../renderer/playback/engine/trim-view";
import {
  AUDIOWAVEFORM_HEADER_BYTES,
  encodeAudiowaveformHeader,
  peakStoreForVariation,
} from "../../shared/peaks/audiowaveform";
import { compare, printRatio } from "./support/measure";

const dimensions = { sampleRate: 44_100, samplesPerPixel: 256, length: 65_536, channels: 2 };
const { length, channels } = dimensions;
/**
 * 65,536 pixels of 256 frames make 16,777,216 frames, which is about 380 s at 44,100 Hz.
 */
const frameCount = length * dimensions.samplesPerPixel;
const variation = {
  sourceSampleRateHz: dimensions.sampleRate,
  sourceChannelCount: channels,
  sourceFrameCount: frameCount,
};

/**
 * A pixel has two bytes for each channel, its minimum and then its maximum. So even places get
 * values down to -128 and odd ones up to 127.
 */
const file = new Int8Array(AUDIOWAVEFORM_HEADER_BYTES + length * channels * 2).map(
  (_, index) => Math.random() * (index % 2 === 0 ? -128 : 127),
);
// This has to follow the random fill, which covered the place of the header too.
file.set(encodeAudiowaveformHeader(dimensions));

function checkedAmplitudes() {
  const peaks = peakStoreForVariation(file.buffer, variation);
  return normalizedPeakAmplitudes(peaks, { startFrame: 0, endFrame: frameCount });
}

/**
 * The least work that gives the same result, with no check of the header or the size. For pixel 1
 * of channel 1, `at` is (1 × 2 + 1) × 2 = 6, and of bytes 6 and 7 the larger magnitude counts: -64
 * and 100 give 100 / 128 = 0.78125.
 */
function bareAmplitudes() {
  const values = new Int8Array(file.buffer, AUDIOWAVEFORM_HEADER_BYTES);
  return Array.from({ length: channels }, (_, channel) => {
    const amplitudes = new Float32Array(length);
    for (let pixel = 0; pixel < length; pixel++) {
      const at = (pixel * channels + channel) * 2;
      amplitudes[pixel] = Math.max(Math.abs(values[at] ?? 0), Math.abs(values[at + 1] ?? 0)) / 128;
    }
    return amplitudes;
  });
}

// The ratio means something only if both compute the same, so this is settled before anything is
// timed.
if (checkedAmplitudes().join() !== bareAmplitudes().join()) throw new Error("The two disagree.");
const { checked, bare } = await compare({ checked: checkedAmplitudes, bare: bareAmplitudes }, 301);
printRatio("Parsed and checked amplitudes against one bare loop", checked, bare, 2);
