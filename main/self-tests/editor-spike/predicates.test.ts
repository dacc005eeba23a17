/*
 * Pins the predicates from both sides: values that must pass, and small departures from them that
 * must fail. A helper lays each fault over the passing values, so a case changes only the fields
 * it names. Several passing values sit right at a tolerance with a fault just beyond it, so
 * widening such a limit a little breaks a test.
 */
import { describe, expect, it } from "vitest";
import * as predicates from "./predicates";

/** The predicate holds for `good`, and for none of the faults. */
function holdsOnlyFor<Seen>(
  matches: (seen: Seen) => boolean,
  good: NoInfer<Seen>,
  faults: Partial<NoInfer<Seen>>[],
) {
  describe(matches.name, () => {
    it("holds", () => expect(matches(good)).toBe(true));
    it.each(faults)("fails for %o", (fault) => expect(matches({ ...good, ...fault })).toBe(false));
  });
}

/**
 * The line breaks and outer spaces in the instructions pass only because the predicate collapses
 * whitespace before it compares.
 */
const handle = (edge: string) => ({
  ariaDescribedBy: "how",
  ariaDisabled: "false",
  ariaGrabbed: "false",
  ariaKeyShortcuts: "Space Enter ArrowLeft ArrowRight Escape",
  ariaLabel: `Trim ${edge} for Authenticated fixture`,
  ariaPressed: "false",
  instructions: ` Press Space or Enter to begin trimming, use the left and right arrow keys to adjust
    by 10 milliseconds, hold Shift to adjust by 50 milliseconds, then press Space or Enter to commit
    or Escape to cancel. `,
  role: "button",
  roleDescription: "trim handle",
  tabIndex: 0,
});

holdsOnlyFor(
  predicates.matchesExpectedAccessibleTrimHandles,
  { headerAriaHidden: "true", headerTabIndex: -1, left: handle("start"), right: handle("end") },
  [
    { headerTabIndex: 0 },
    { left: null },
    { right: handle("start") },
    { right: { ...handle("end"), instructions: null } },
    { left: { ...handle("start"), tabIndex: -1 } },
  ],
);

// 2205 × 48,000 / 44,100 is 2400. By the rates the end would be 36,000, but the source's end maps
// to the decoded count, so 2400 + 33,599 = 35,999 is right and a duration of 33,600 fails.
holdsOnlyFor(
  predicates.matchesExpectedPersistedSourceTrim,
  // The decoder may give a sample fewer than the rates would: the source's end is still the end.
  {
    startFrame: 2205,
    endFrame: 33_075,
    sourceFrameCount: 33_075,
    sourceSampleRate: 44_100,
    decodedStartSamples: 2400,
    decodedDurationSamples: 33_599,
    decodedFrameCount: 35_999,
    decodedSampleRate: 48_000,
  },
  [
    { startFrame: 2400 },
    { decodedDurationSamples: 33_600 },
    { endFrame: 33_076 },
    { startFrame: 2205.1 },
  ],
);

holdsOnlyFor(
  predicates.matchesExpectedPrecomputedPeaks,
  {
    loaded: true,
    sourceSampleRate: 44_100,
    decodedSampleRate: 48_000,
    peakSampleRate: 44_100,
    peakSourceFrameCount: 33_075,
    peakSamplesPerPixel: 235,
    peakChannels: 1,
    peakBits: 8,
    activePeakObjectUrls: 0,
    workersCreated: 0,
    workersTerminated: 0,
    workerMessages: 0,
    workerErrors: 0,
  },
  [
    { peakSamplesPerPixel: 236 },
    { peakSamplesPerPixel: 0 },
    { peakSampleRate: 48_000 },
    { workersCreated: 1 },
    { activePeakObjectUrls: 1 },
  ],
);

/**
 * 36,000 − 33,440 = 2560 samples are removed, which at 256 samples per pixel is 10 pixels.
 */
const tenPixelsCut = {
  baselineLeftGap: 1,
  baselineRightGap: 500,
  durationSamples: 33_440,
  originalDurationSamples: 36_000,
  samplesPerPixel: 256,
};
/**
 * The left gap grows by 12, two pixels off the expected 10 and still in tolerance; a gap of 14 is
 * three off.
 */
const leftCut = { currentLeftGap: 13, sourceOffsetSamples: 2560, timelineStartSamples: 2560 };

holdsOnlyFor(
  predicates.matchesExpectedSourceAlignedTrimLayout,
  { ...tenPixelsCut, ...leftCut, boundary: "left", currentRightGap: 498 },
  [
    { currentLeftGap: 14 },
    { currentRightGap: 503 },
    { timelineStartSamples: 0 },
    { sourceOffsetSamples: undefined },
  ],
);

// The last fault cuts 512 samples, or 2 pixels, and moves by exactly that. It fails because a
// movement has to exceed the tolerance to count.
holdsOnlyFor(
  predicates.matchesExpectedSourceAlignedTrimLayout,
  {
    ...tenPixelsCut,
    boundary: "right",
    currentLeftGap: 1,
    currentRightGap: 510,
    timelineStartSamples: 0,
  },
  [
    { currentRightGap: 500 },
    { timelineStartSamples: 1 },
    { currentRightGap: 502, durationSamples: 35_488 },
  ],
);

// 12,000 / 48,000 is the 0.25 seconds given. An offset of 12,002 is two sample periods away, where
// one is allowed.
holdsOnlyFor(
  predicates.matchesExpectedTrimmedPlayback,
  {
    audioSourceStarts: 1,
    baselineAudioSourceStarts: 0,
    lastAudioSourceOffsetSeconds: 0.25,
    lastAudioSourceScheduleDelaySeconds: 1 / 48_000,
    sampleRate: 48_000,
    sourceOffsetSamples: 12_000,
  },
  [
    { baselineAudioSourceStarts: 1 },
    { sourceOffsetSamples: 12_002 },
    { lastAudioSourceScheduleDelaySeconds: 0.001 },
    { lastAudioSourceScheduleDelaySeconds: -1 },
    { lastAudioSourceOffsetSeconds: 0, sourceOffsetSamples: 0 },
  ],
);

// 98 against 100 is just inside the two pixels, 102.5 just outside.
holdsOnlyFor(
  predicates.matchesExpectedPlaybackEndpoint,
  { playbackStarted: false, playheadLeft: 98, rightBoundaryRight: 100 },
  [{ playbackStarted: true }, { playheadLeft: 102.5 }, { playheadLeft: Number.NaN }],
);
