import { isIntegerBetween } from "../guards";

interface AudiogramPeakChannel {
  minimums: ArrayLike<number>;
  maximums: ArrayLike<number>;
}

/** What the bars need of a parsed peaks file. */
interface Peaks {
  scale: number;
  bits: number;
  channels: number;
  channel(index: number): { min_array(): ArrayLike<number>; max_array(): ArrayLike<number> };
}

/** The bars of a take's trim range, from the peaks of its whole audio. */
export function audiogramBars(
  peaks: Peaks,
  sourceFrameCount: number,
  { startFrame, endFrame }: { startFrame: number; endFrame: number },
  barCount: number,
) {
  const channels = Array.from({ length: peaks.channels }, (_, index) => {
    const channel = peaks.channel(index);
    return { minimums: channel.min_array(), maximums: channel.max_array() };
  });
  const peakMaximum = peaks.bits === 8 ? 127 : 32_767;
  return bucketAudiogramPeaks(
    channels,
    peaks.scale,
    sourceFrameCount,
    startFrame,
    endFrame,
    barCount,
    peakMaximum,
  );
}

/** One height from 0 to 1 for each bar: the loudest peak that it touches, in any channel. */
export function bucketAudiogramPeaks(
  channels: readonly AudiogramPeakChannel[],
  samplesPerPeak: number,
  sourceFrameCount: number,
  trimStartFrame: number,
  trimEndFrame: number,
  barCount: number,
  peakMaximum: number,
): number[] {
  if (
    channels.length === 0 ||
    ![samplesPerPeak, sourceFrameCount, barCount].every((count) => isIntegerBetween(count, 1)) ||
    !isIntegerBetween(trimStartFrame, 0) ||
    !isIntegerBetween(trimEndFrame, trimStartFrame + 1, sourceFrameCount) ||
    !(Number.isFinite(peakMaximum) && peakMaximum > 0)
  ) {
    throw new Error("Audiogram peak bucketing input is invalid");
  }
  const peakCount = Math.ceil(sourceFrameCount / samplesPerPeak);
  const extremes = channels.flatMap(({ minimums, maximums }) => [minimums, maximums]);
  if (extremes.some(({ length }) => length !== peakCount)) {
    throw new Error("Audiogram peaks do not cover the complete source audio");
  }

  const trimFrames = trimEndFrame - trimStartFrame;
  return Array.from({ length: barCount }, (_, bar) => {
    const startFrame = trimStartFrame + Math.floor((bar * trimFrames) / barCount);
    const endFrame = trimStartFrame + Math.ceil(((bar + 1) * trimFrames) / barCount);
    const endPeak = Math.min(peakCount, Math.ceil(endFrame / samplesPerPeak));
    let amplitude = 0;
    for (let peak = Math.floor(startFrame / samplesPerPeak); peak < endPeak; peak++) {
      for (const values of extremes) amplitude = Math.max(amplitude, Math.abs(values[peak] ?? 0));
    }
    return Math.min(1, amplitude / peakMaximum);
  });
}
