/*
 * Wraps decoded audio and its peaks in a clip, and that clip in an unmuted, centred track.
 */
import type { PeakStore } from "../../../shared/peaks/peak-store";
import type { TimelineTrack } from "../../playback/engine/timeline-engine";
import type { ClipGeometry } from "./trim-model";

interface TrackSource {
  trackId: string;
  clipId: string;
  name: string;
  audioBuffer: AudioBuffer;
  waveformData: PeakStore;
}

/** The one track of an editor: its audio as one clip, at full volume. */
export function buildClipTrack(
  { trackId, clipId, name, audioBuffer, waveformData }: TrackSource,
  geometry: ClipGeometry,
): TimelineTrack {
  // The geometry is spread last, so its fields would win over any of the same name set above it.
  const clip = {
    id: clipId,
    name,
    audioBuffer,
    waveformData,
    sampleRate: audioBuffer.sampleRate,
    sourceDurationSamples: audioBuffer.length,
    gain: 1,
    ...geometry,
  };
  return { id: trackId, name, muted: false, soloed: false, volume: 1, pan: 0, clips: [clip] };
}
