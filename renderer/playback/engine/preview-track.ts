import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import type { FrameRange } from "./trim-view";

/** A finished variation with all that a player needs to know about its audio. */
export interface PlayableVariation {
  projectKind: GeneratedAudioProjectKind;
  projectId: string;
  variationId: string;
  /** The revision of the audio. */
  generationJobId: string;
  sourceSampleRateHz: number;
  sourceChannelCount: number;
  sourceFrameCount: number;
  trim: FrameRange;
}

export interface PreviewTrack extends PlayableVariation {
  title: string;
}

/** A renamed track is the same track; new audio or a new trim makes another. */
export function previewTrackKey(track: PlayableVariation) {
  return keys.get(track) ?? rememberKey(track);
}

export function isSameTrack(left: PlayableVariation | null, right: PlayableVariation) {
  return left !== null && previewTrackKey(left) === previewTrackKey(right);
}

export function trimSeconds({ trim, sourceSampleRateHz }: PlayableVariation) {
  return { start: trim.startFrame / sourceSampleRateHz, end: trim.endFrame / sourceSampleRateHz };
}

/** Every card on screen asks for the playing track's key with every frame. */
const keys = new WeakMap<PlayableVariation, string>();

function rememberKey(track: PlayableVariation) {
  const key = JSON.stringify([
    track.projectKind,
    track.projectId,
    track.variationId,
    track.generationJobId,
    track.sourceSampleRateHz,
    track.sourceChannelCount,
    track.sourceFrameCount,
    track.trim.startFrame,
    track.trim.endFrame,
  ]);
  keys.set(track, key);
  return key;
}
