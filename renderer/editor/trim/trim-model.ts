import { clamp } from "../../../shared/clamp";
import type { VariationAudio, VariationTrim } from "../../../shared/kinds/generated-audio-views";
import type { TimelineClip } from "../../playback/engine/timeline-engine";
import type { ClipEdge } from "../timeline/timeline-view";

// The host keeps a trim in frames of the source. The editor shows the same audio decoded at the
// timeline's rate, where a clip always lies at its place in the source.

export type ClipGeometry = Pick<TimelineClip, "startSample" | "offsetSamples" | "durationSamples">;

export interface TrimGeometry {
  decodedGeometryFromTrim(trim: VariationTrim): ClipGeometry;
  sourceTrimFromDecodedClip(clip: Omit<ClipGeometry, "startSample">): VariationTrim;
}

/** The shortest clip that a gesture may leave. */
export const MINIMUM_TRIM_CLIP_SECONDS = 0.1;

export function createTrimGeometry(
  source: Pick<VariationAudio, "sourceSampleRateHz" | "sourceFrameCount">,
  { sampleRate, length }: Pick<AudioBuffer, "sampleRate" | "length">,
): TrimGeometry {
  const { sourceSampleRateHz: sourceRate, sourceFrameCount: frameCount } = source;
  if (sourceRate === null || frameCount === null) {
    throw new Error("The generated audio variation is missing source frame metadata.");
  }
  if (![sourceRate, frameCount, sampleRate, length].every(isPositive)) {
    throw new Error("The generated audio variation has invalid source frame metadata.");
  }
  // The two ends are fixed: a decoder may make a sample more or less than the rates say.
  const sampleAt = (frame: number) =>
    frame >= frameCount ? length : clamp(Math.round((frame * sampleRate) / sourceRate), 0, length);
  const frameAt = (sample: number) =>
    sample >= length ? frameCount : Math.round((sample * sourceRate) / sampleRate);

  return {
    decodedGeometryFromTrim({ startFrame, endFrame }) {
      const start = sampleAt(startFrame);
      const durationSamples = Math.max(1, sampleAt(endFrame) - start);
      return { startSample: start, offsetSamples: start, durationSamples };
    },
    sourceTrimFromDecodedClip({ offsetSamples, durationSamples }) {
      const startFrame = clamp(frameAt(offsetSamples), 0, frameCount - 1);
      const endFrame = clamp(frameAt(offsetSamples + durationSamples), startFrame + 1, frameCount);
      return { startFrame, endFrame };
    },
  };
}

export function fullVariationTrim({ sourceFrameCount }: Pick<VariationAudio, "sourceFrameCount">) {
  return { startFrame: 0, endFrame: sourceFrameCount ?? 1 };
}

export function currentVariationTrim(variation: Pick<VariationAudio, "trim" | "sourceFrameCount">) {
  return variation.trim ?? fullVariationTrim(variation);
}

export function sameTrim(first?: VariationTrim | null, second?: VariationTrim | null) {
  return first?.startFrame === second?.startFrame && first?.endFrame === second?.endFrame;
}

export function resetTrimEdge(trim: VariationTrim, edge: ClipEdge, sourceFrameCount: number) {
  return edge === "left" ? { ...trim, startFrame: 0 } : { ...trim, endFrame: sourceFrameCount };
}

/** 10 ms, or 50 ms when accelerated. */
export function keyboardTrimStepSamples(sampleRate: number, accelerated = false) {
  if (!isPositive(sampleRate)) {
    throw new Error("Keyboard trim movement requires a valid sample rate.");
  }
  return Math.max(1, Math.round(sampleRate * (accelerated ? 0.05 : 0.01)));
}

export function samplesPerBeat(tempoBpm: number | null | undefined, sampleRate: number) {
  return isPositive(tempoBpm) && isPositive(sampleRate) ? (sampleRate * 60) / tempoBpm : null;
}

/** Where an edge lies in the decoded audio. */
export function edgeSample(clip: ClipGeometry, edge: ClipEdge) {
  return clip.offsetSamples + (edge === "left" ? 0 : clip.durationSamples);
}

/** The delta that puts the edge on the nearest beat. Beats count from the start of the source. */
export function snapTrimDeltaToBeat(
  clip: ClipGeometry,
  edge: ClipEdge,
  deltaSamples: number,
  beatSamples: number | null,
) {
  if (!isPositive(beatSamples)) return deltaSamples;
  const from = edgeSample(clip, edge);
  return Math.round(Math.round((from + deltaSamples) / beatSamples) * beatSamples) - from;
}

export function normalizeClipStart<Clip extends ClipGeometry>(clip: Clip): Clip {
  return clip.startSample === clip.offsetSamples
    ? clip
    : { ...clip, startSample: clip.offsetSamples };
}

/** Moves one edge, within the source. A clip below the minimum is neither shortened nor stretched. */
export function applyClipTrimDelta<
  Clip extends ClipGeometry & Pick<TimelineClip, "sourceDurationSamples">,
>(clip: Clip, edge: ClipEdge, deltaSamples: number, minimumSamples: number): Clip {
  const { offsetSamples, durationSamples, sourceDurationSamples } = clip;
  const spare = durationSamples - clamp(Math.trunc(minimumSamples), 1, durationSamples);
  const within = (least: number, most: number) =>
    Math.max(least, Math.min(most, Math.trunc(deltaSamples)));

  if (edge === "right") {
    const growth = within(-spare, sourceDurationSamples - offsetSamples - durationSamples);
    return { ...normalizeClipStart(clip), durationSamples: durationSamples + growth };
  }
  const cut = within(-offsetSamples, spare);
  const start = offsetSamples + cut;
  return {
    ...clip,
    startSample: start,
    offsetSamples: start,
    durationSamples: durationSamples - cut,
  };
}

function isPositive(value: number | null | undefined): value is number {
  return typeof value === "number" && Number.isFinite(value) && value > 0;
}
