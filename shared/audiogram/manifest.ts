import type { AudiogramPalette } from "../audiogram-design";
import { isIntegerBetween } from "../guards";
import type { AudiogramLayout } from "./layout";

// What passes between the host and the audiogram helper.

export const AUDIOGRAM_FRAME_RATE = 30;
export const AUDIOGRAM_MANIFEST_VERSION = 3;

/** All that the helper needs for one video. The frames count in the file at `sourceWavePath`. */
export interface AudiogramManifest {
  schemaVersion: typeof AUDIOGRAM_MANIFEST_VERSION;
  sourceWavePath: string;
  outputPath: string;
  brandPath: string;
  fontPaths: string[];
  width: number;
  height: number;
  framesPerSecond: number;
  totalFrames: number;
  /** A ceiling: a nearly still picture needs a twentieth of it. */
  videoBitRate: number;
  audioSampleRate: number;
  audioBitRate: number;
  sourceSampleRateHz: number;
  sourceChannelCount: number;
  sourceFrameCount: number;
  trimStartFrame: number;
  trimEndFrame: number;
  title: string;
  subtitle: string;
  badgeLabel: string;
  palette: AudiogramPalette;
  layout: AudiogramLayout;
  bars: number[];
}

/** What the helper finds in a finished file. */
export interface AudiogramInspection {
  ok: true;
  videoTrackCount: number;
  audioTrackCount: number;
  videoCodec: string;
  audioCodec: string;
  width: number;
  height: number;
  audioStartSeconds: number;
  durationSeconds: number;
  videoDurationSeconds: number;
  audioDurationSeconds: number;
  audioSampleRate: number;
  audioChannelCount: number;
  audioBitRate: number;
}

export function audiogramFrameCount(trimFrameCount: number, sampleRateHz: number) {
  if (!isIntegerBetween(trimFrameCount, 1))
    throw new Error("Audiogram trim frame count is invalid");
  if (!isIntegerBetween(sampleRateHz, 1)) throw new Error("Audiogram sample rate is invalid");
  return Math.max(1, Math.ceil((trimFrameCount * AUDIOGRAM_FRAME_RATE) / sampleRateHz));
}

export function audiogramDurationSeconds(manifest: AudiogramManifest) {
  return (manifest.trimEndFrame - manifest.trimStartFrame) / manifest.sourceSampleRateHz;
}
