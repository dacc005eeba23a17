// What the editor must show, on plain values. None of this uses the editor's own arithmetic, whose
// faults it is there to find.
import {
  EDITOR_SPIKE_DECODED_SAMPLE_RATE,
  EDITOR_SPIKE_MAX_PEAK_SAMPLES_PER_PIXEL,
  EDITOR_SPIKE_SOURCE_FRAME_COUNT,
  EDITOR_SPIKE_SOURCE_SAMPLE_RATE,
} from "../../../shared/editor-spike";
import { collapseWhitespace } from "../../../shared/text";
import type { TrimHandleState } from "./probe";

export type Edge = "left" | "right";

const EXPECTED_TRIM_INSTRUCTIONS =
  "Press Space or Enter to begin trimming, use the left and right arrow keys to adjust by 10 milliseconds, hold Shift to adjust by 50 milliseconds, then press Space or Enter to commit or Escape to cancel.";

const TOLERANCE_PIXELS = 2;

/**
 * The header must be hidden from assistive technology and out of the tab order, so that it doesn't
 * compete with the two handles. A missing header fails, since the probe gives it a tab index of
 * -2.
 */
export function matchesExpectedAccessibleTrimHandles(seen: {
  headerAriaHidden: string | null;
  headerTabIndex: number;
  left: TrimHandleState;
  right: TrimHandleState;
}) {
  return (
    seen.headerAriaHidden === "true" &&
    seen.headerTabIndex === -1 &&
    isAccessibleHandle(seen.left, "Trim start for Authenticated fixture") &&
    isAccessibleHandle(seen.right, "Trim end for Authenticated fixture")
  );
}

/** The clip on the timeline is the saved trim, converted from source frames to decoded samples. */
export function matchesExpectedPersistedSourceTrim(seen: {
  decodedDurationSamples: number;
  decodedFrameCount: number;
  decodedSampleRate: number;
  decodedStartSamples: number;
  endFrame: number;
  sourceFrameCount: number;
  sourceSampleRate: number;
  startFrame: number;
}) {
  const { decodedDurationSamples, decodedFrameCount, decodedSampleRate } = seen;
  const { decodedStartSamples, startFrame, endFrame, sourceFrameCount, sourceSampleRate } = seen;
  // These must be above zero; the start values may be zero, as an untrimmed clip begins at frame
  // 0.
  const sizes = [decodedDurationSamples, decodedFrameCount, decodedSampleRate, sourceSampleRate];
  if (!Object.values(seen).every(Number.isSafeInteger) || Math.min(...sizes) <= 0) return false;
  if (startFrame < 0 || endFrame <= startFrame || endFrame > sourceFrameCount) return false;

  // Frame 2205 at 44,100 Hz becomes sample 2400 at 48,000 Hz. The source's end is mapped to the
  // decoded count itself, because a decoder may give slightly fewer samples than the rates
  // predict.
  const decodedSample = (frame: number) =>
    frame >= sourceFrameCount
      ? decodedFrameCount
      : Math.min(decodedFrameCount, Math.round((frame * decodedSampleRate) / sourceSampleRate));
  // The end is compared as start plus duration, so each edge is rounded once and the duration
  // never on its own.
  return (
    decodedStartSamples === decodedSample(startFrame) &&
    decodedStartSamples + decodedDurationSamples === decodedSample(endFrame)
  );
}

/** The editor draws the host's peaks, and has never computed any in a worker. */
export function matchesExpectedPrecomputedPeaks(seen: {
  activePeakObjectUrls: number;
  decodedSampleRate: number;
  loaded: boolean;
  peakBits: number;
  peakChannels: number;
  peakSampleRate: number;
  peakSamplesPerPixel: number;
  peakSourceFrameCount: number;
  sourceSampleRate: number;
  workerErrors: number;
  workerMessages: number;
  workersCreated: number;
  workersTerminated: number;
}) {
  const { activePeakObjectUrls, workerErrors, workerMessages, workersCreated } = seen;
  const counters = [activePeakObjectUrls, workerErrors, workerMessages, workersCreated];
  // Peaks are measured at the source's rate, not the decoded one. Zero samples per pixel fails, as
  // does a value above the maximum. The worker counts must be zero too, so a worker that has since
  // been terminated still counts against the page.
  return (
    seen.loaded &&
    seen.sourceSampleRate === EDITOR_SPIKE_SOURCE_SAMPLE_RATE &&
    seen.decodedSampleRate === EDITOR_SPIKE_DECODED_SAMPLE_RATE &&
    seen.peakSampleRate === seen.sourceSampleRate &&
    seen.peakSourceFrameCount === EDITOR_SPIKE_SOURCE_FRAME_COUNT &&
    Number.isSafeInteger(seen.peakSamplesPerPixel) &&
    seen.peakSamplesPerPixel > 0 &&
    seen.peakSamplesPerPixel <= EDITOR_SPIKE_MAX_PEAK_SAMPLES_PER_PIXEL &&
    seen.peakChannels === 1 &&
    seen.peakBits === 8 &&
    [...counters, seen.workersTerminated].every((count) => count === 0)
  );
}

/** The trimmed edge has moved in by what was cut, and the other has stayed where it was. */
export function matchesExpectedSourceAlignedTrimLayout(seen: {
  baselineLeftGap: number;
  baselineRightGap: number;
  boundary: Edge;
  currentLeftGap: number;
  currentRightGap: number;
  durationSamples: number;
  originalDurationSamples: number;
  samplesPerPixel: number;
  sourceOffsetSamples?: number;
  timelineStartSamples: number;
}) {
  const { boundary, sourceOffsetSamples, timelineStartSamples, samplesPerPixel } = seen;
  const removedSamples = seen.originalDurationSamples - seen.durationSamples;
  // Written as a negated test so that NaN is refused along with zero and negative values.
  if (!(removedSamples > 0 && samplesPerPixel > 0)) return false;

  const leftIncrease = seen.currentLeftGap - seen.baselineLeftGap;
  const rightIncrease = seen.currentRightGap - seen.baselineRightGap;
  // Both gaps are measured inwards from the editor's sides, so a trim makes its own side's gap
  // grow, whichever edge it is.
  const [moved, stayed] =
    boundary === "left" ? [leftIncrease, rightIncrease] : [rightIncrease, leftIncrease];
  // A left trim of 2560 samples must start at 2560 both in the source and on the timeline, so the
  // sound that remains keeps its place. A right trim leaves the start at 0, and its source offset
  // isn't looked at.
  const startsAtItsSource =
    boundary === "left"
      ? sourceOffsetSamples === removedSamples && timelineStartSamples === sourceOffsetSamples
      : timelineStartSamples === 0;
  // Cutting 2560 samples at 256 per pixel must move the edge by about 10 pixels. A movement of 2
  // pixels or less is refused, as the tolerance couldn't tell it from none.
  return (
    startsAtItsSource &&
    moved > TOLERANCE_PIXELS &&
    isNear(moved, removedSamples / samplesPerPixel) &&
    isNear(stayed, 0)
  );
}

/** A new source has started at once, at the trim's offset. */
export function matchesExpectedTrimmedPlayback(seen: {
  audioSourceStarts: number;
  baselineAudioSourceStarts: number;
  lastAudioSourceOffsetSeconds: number;
  lastAudioSourceScheduleDelaySeconds: number;
  sampleRate: number;
  sourceOffsetSamples: number;
}) {
  const { sampleRate, sourceOffsetSamples, lastAudioSourceScheduleDelaySeconds: delay } = seen;
  const samplePeriod = 1 / sampleRate;
  // At 48,000 Hz the offset may be off by one sample, about 0.02 milliseconds, and the start may
  // be late by as much but not early. A trim offset of 0 fails, since it wouldn't show that the
  // trim was applied.
  return (
    Object.values(seen).every(Number.isFinite) &&
    sampleRate > 0 &&
    sourceOffsetSamples > 0 &&
    seen.audioSourceStarts > seen.baselineAudioSourceStarts &&
    isNear(seen.lastAudioSourceOffsetSeconds, sourceOffsetSamples / sampleRate, samplePeriod) &&
    delay >= 0 &&
    delay <= samplePeriod
  );
}

/** Playback is over, and the playhead rests on the right handle's outer edge. */
export function matchesExpectedPlaybackEndpoint(seen: {
  playbackStarted: boolean;
  playheadLeft: number;
  rightBoundaryRight: number;
}) {
  return !seen.playbackStarted && isNear(seen.playheadLeft, seen.rightBoundaryRight);
}

/**
 * Describes a handle at rest: one that is being dragged reads as grabbed or pressed and fails.
 */
function isAccessibleHandle(handle: TrimHandleState, label: string) {
  return (
    handle !== null &&
    Boolean(handle.ariaDescribedBy) &&
    handle.ariaDisabled === "false" &&
    handle.ariaGrabbed === "false" &&
    handle.ariaKeyShortcuts === "Space Enter ArrowLeft ArrowRight Escape" &&
    handle.ariaLabel === label &&
    handle.ariaPressed === "false" &&
    collapseWhitespace(handle.instructions ?? "") === EXPECTED_TRIM_INSTRUCTIONS &&
    handle.role === "button" &&
    handle.roleDescription === "trim handle" &&
    handle.tabIndex === 0
  );
}

/** Never for a value that isn't finite. */
function isNear(value: number, expected: number, tolerance = TOLERANCE_PIXELS) {
  // The bound is included: 98 passes for 100, and 97.9 doesn't. NaN fails because comparing it
  // gives false.
  return Math.abs(value - expected) <= tolerance;
}
