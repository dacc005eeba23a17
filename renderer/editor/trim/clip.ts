/*
 * Joins decoded audio, its peaks and a trim geometry into one clip for the timeline.
 */
import type { PeakStore } from "../../../shared/peaks/peak-store";
import type { TimelineClip } from "../../playback/engine/timeline-engine";
import type { ClipGeometry } from "./trim-model";

interface ClipSource {
  id: string;
  name: string;
  audioBuffer: AudioBuffer;
  waveformData: PeakStore;
}

/** Decoded audio as an editor's timeline takes it, at full volume. */
export function buildClip(
  { id, name, audioBuffer, waveformData }: ClipSource,
  geometry: ClipGeometry,
): TimelineClip {
  // The buffer's length counts sample frames of the whole source, so trimming leaves it as it is.
  const { sampleRate, length: sourceDurationSamples } = audioBuffer;
  return {
    ...{ id, name, audioBuffer, waveformData, sampleRate, sourceDurationSamples, gain: 1 },
    ...geometry,
  };
}
