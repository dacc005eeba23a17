/*
 * Converts a trim from source frames to seconds, and maps times and fractions into it for a view
 * of the audio. The bounds are checked once, when they are made; the other functions take them as
 * given and guard only against odd times or fractions. Amplitudes are read separately from a peak
 * store, by frame range.
 */
import { clamp } from "../../../shared/clamp";
import type { PeakStore } from "../../../shared/peaks/peak-store";

/** Source frames; the end is exclusive. */
export interface FrameRange {
  startFrame: number;
  endFrame: number;
}

/** A trim in seconds on the source's own time line. */
export interface TrimBounds {
  startSeconds: number;
  endSeconds: number;
  /**
   * Length of the whole source, not of the trim.
   */
  fullDurationSeconds: number;
}

export function generatedAudioTrimBounds({
  sourceSampleRateHz: rate,
  sourceFrameCount: frameCount,
  trim: { startFrame, endFrame },
}: {
  sourceSampleRateHz: number;
  sourceFrameCount: number;
  trim: FrameRange;
}): TrimBounds {
  // The safe integer test also refuses NaN and fractions. An end equal to frameCount passes
  // because it is exclusive, and an empty trim is refused, so the length in seconds is above zero.
  const isValid =
    [rate, frameCount, startFrame, endFrame].every(Number.isSafeInteger) &&
    rate > 0 &&
    startFrame >= 0 &&
    startFrame < endFrame &&
    endFrame <= frameCount;
  if (!isValid) throw new Error("The generated audio card has invalid source or trim metadata.");
  return {
    startSeconds: startFrame / rate,
    endSeconds: endFrame / rate,
    fullDurationSeconds: frameCount / rate,
  };
}

export function clampToView(view: TrimBounds, time: number) {
  return clamp(time, view.startSeconds, view.endSeconds);
}

export function fractionOfViewAtTime({ startSeconds, endSeconds }: TrimBounds, time: number) {
  const length = endSeconds - startSeconds;
  // In a trim from 2 to 6, time 3 gives 0.25 and 9 gives 1. NaN and infinite times give 0.
  return Number.isFinite(time) && length > 0 ? clamp((time - startSeconds) / length, 0, 1) : 0;
}

export function timeAtFractionOfView({ startSeconds, endSeconds }: TrimBounds, fraction: number) {
  const share = Number.isFinite(fraction) ? clamp(fraction, 0, 1) : 0;
  return startSeconds + (endSeconds - startSeconds) * share;
}

export function playbackStartInView(view: TrimBounds, time: number, restart: boolean) {
  // Strict on both sides, so a time at the end goes back to the start; NaN fails both comparisons
  // and does the same.
  const isInside = time > view.startSeconds && time < view.endSeconds;
  return isInside && !restart ? time : view.startSeconds;
}

/** Per channel, how far each pixel of the range swings: 0 is silence, 1 full scale. */
export function normalizedPeakAmplitudes(peaks: PeakStore, { startFrame, endFrame }: FrameRange) {
  const slice = peaks.sliceFrames(startFrame, endFrame);
  const { channels, length, bits } = slice;
  // For 8 bits this is 1 / 128: -128 becomes exactly 1, while 127 stays just below at 0.9921875.
  const step = 1 / 2 ** (bits - 1);
  return Array.from({ length: channels }, (_, channel) => {
    const pairs = slice.copyChannelData(channel);
    const amplitudes = new Float32Array(length);
    for (let pixel = 0; pixel < length; pixel++) {
      const least = Math.abs(pairs[pixel * 2] ?? 0);
      const greatest = Math.abs(pairs[pixel * 2 + 1] ?? 0);
      // Both ends are compared because a pixel may lie wholly on one side of zero: -9 and -3 swing
      // by 9.
      amplitudes[pixel] = Math.max(least, greatest) * step;
    }
    return amplitudes;
  });
}
