import { useEffect, useMemo, useState } from "react";
import type { PeakStore } from "../../../shared/peaks/peak-store";
import { createPeakWorkerClient } from "../../playback/engine/peak-worker";
import type { TimelineClip } from "../../playback/engine/timeline-engine";
import { normalizedPeakAmplitudes } from "../../playback/engine/trim-view";

/** How far a clip's whole source swings, whatever part of it is kept. */
export interface SourcePeaks {
  /** Per channel, from 0 to 1. */
  amplitudes: Float32Array[];
  /** How much of the source one amplitude stands for. */
  secondsPerPeak: number;
}

const MAX_COMPUTED_PEAKS = 65_536;

/** The peaks that came with the clip; else those of its audio, once they are computed. */
export function useSourcePeaks({ waveformData, audioBuffer }: TimelineClip) {
  const precomputed = useMemo(() => waveformData && readPeaks(waveformData), [waveformData]);
  const [computed, setComputed] = useState<SourcePeaks>();

  useEffect(() => {
    if (precomputed || !audioBuffer) return;
    const worker = createPeakWorkerClient();
    worker
      .generate({
        id: "clip",
        channels: Array.from(
          { length: audioBuffer.numberOfChannels },
          (_, channel) => audioBuffer.getChannelData(channel).slice().buffer,
        ),
        sourceFrameCount: audioBuffer.length,
        sampleRate: audioBuffer.sampleRate,
        samplesPerPixel: Math.ceil(audioBuffer.length / MAX_COMPUTED_PEAKS),
        bits: 16,
        splitChannels: true,
      })
      .then(
        (peaks) => setComputed(readPeaks(peaks)),
        (error) => worker.isTerminated() || console.warn("[timeline] No peaks were made.", error),
      );
    return () => {
      worker.terminate();
      setComputed(undefined);
    };
  }, [precomputed, audioBuffer]);

  return precomputed ?? computed;
}

/**
 * The loudest amplitude under each bar of a grid that begins with the source. The grid is laid out
 * in seconds: in whole peaks per bar, the picture would drift away from a sound of another rate.
 */
export function levelsOfBars(amplitudes: Float32Array, peaksPerBar: number) {
  const levels = new Float32Array(Math.ceil(amplitudes.length / peaksPerBar));
  for (let bar = 0; bar < levels.length; bar++) {
    const end = Math.min(amplitudes.length, Math.ceil((bar + 1) * peaksPerBar));
    let level = 0;
    for (let peak = Math.floor(bar * peaksPerBar); peak < end; peak++) {
      level = Math.max(level, amplitudes[peak] ?? 0);
    }
    levels[bar] = level;
  }
  return levels;
}

function readPeaks(peaks: PeakStore): SourcePeaks | undefined {
  try {
    const whole = { startFrame: 0, endFrame: peaks.sourceFrameCount };
    return {
      amplitudes: normalizedPeakAmplitudes(peaks, whole),
      secondsPerPeak: peaks.scale / peaks.sample_rate,
    };
  } catch (error) {
    console.warn("[timeline] The peaks of a clip could not be read.", error);
  }
}
