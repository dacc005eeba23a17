// The predicates, filled from what the probe has read.
import {
  type Edge,
  matchesExpectedAccessibleTrimHandles,
  matchesExpectedPersistedSourceTrim,
  matchesExpectedPlaybackEndpoint,
  matchesExpectedPrecomputedPeaks,
  matchesExpectedSourceAlignedTrimLayout,
  matchesExpectedTrimmedPlayback,
} from "./predicates";
import { numericAttribute, reports, type EditorSpikeRendererState as State } from "./probe";

/**
 * Without a clip the header values become null and -2, so the predicate is still asked and gives
 * the verdict itself. trimHandles is spread last, so a key of the same name in it would replace a
 * header value.
 */
export function stateMatchesExpectedAccessibleTrimHandles({ clip, trimHandles }: State) {
  return matchesExpectedAccessibleTrimHandles({
    headerAriaHidden: clip?.headerAriaHidden ?? null,
    headerTabIndex: clip?.headerTabIndex ?? -2,
    ...trimHandles,
  });
}

/**
 * Frames of the source go in with the source's count and rate, samples of the decoded audio with
 * the decoded count and rate. Nothing is converted here, so the two scales must not be mixed when
 * a field is added.
 */
export function stateMatchesExpectedPersistedSourceTrim(state: State) {
  return matchesExpectedPersistedSourceTrim({
    decodedDurationSamples: numericAttribute(state, "trimmedDurationSamples"),
    decodedFrameCount: numericAttribute(state, "decodedFrameCount"),
    decodedSampleRate: numericAttribute(state, "sampleRate"),
    decodedStartSamples: numericAttribute(state, "trimmedStartSamples"),
    endFrame: numericAttribute(state, "persistedTrimEndFrame"),
    sourceFrameCount: numericAttribute(state, "sourceFrameCount"),
    sourceSampleRate: numericAttribute(state, "sourceSampleRate"),
    startFrame: numericAttribute(state, "persistedTrimStartFrame"),
  });
}

/**
 * Every field is a number read from the state except loaded, which holds when the state reports
 * precomputedPeaks as true. The attribute sampleRate is handed on as decodedSampleRate, apart from
 * the rates of the peaks and of the source.
 */
export function stateMatchesExpectedPrecomputedPeaks(state: State) {
  return matchesExpectedPrecomputedPeaks({
    activePeakObjectUrls: numericAttribute(state, "activePeakObjectUrls"),
    decodedSampleRate: numericAttribute(state, "sampleRate"),
    loaded: reports(state, { precomputedPeaks: true }),
    peakBits: numericAttribute(state, "peakBits"),
    peakChannels: numericAttribute(state, "peakChannels"),
    peakSampleRate: numericAttribute(state, "peakSampleRate"),
    peakSamplesPerPixel: numericAttribute(state, "peakSamplesPerPixel"),
    peakSourceFrameCount: numericAttribute(state, "peakSourceFrameCount"),
    sourceSampleRate: numericAttribute(state, "sourceSampleRate"),
    workerErrors: numericAttribute(state, "workerErrors"),
    workerMessages: numericAttribute(state, "workerMessages"),
    workersCreated: numericAttribute(state, "workersCreated"),
    workersTerminated: numericAttribute(state, "workersTerminated"),
  });
}

/**
 * The baseline gives the two gaps to compare with, while all sample figures come from the current
 * state. Both arguments have the same type, so the compiler will not notice if they are swapped.
 */
export function stateMatchesExpectedSourceAlignedTrimLayout(
  state: State,
  baseline: State,
  boundary: Edge,
) {
  // The gaps live on the clip, so a state that lacks one on either side counts as no match instead
  // of throwing.
  if (!state.clip || !baseline.clip) return false;
  return matchesExpectedSourceAlignedTrimLayout({
    baselineLeftGap: baseline.clip.leftGap,
    baselineRightGap: baseline.clip.rightGap,
    boundary,
    currentLeftGap: state.clip.leftGap,
    currentRightGap: state.clip.rightGap,
    durationSamples: numericAttribute(state, "trimmedDurationSamples"),
    originalDurationSamples: numericAttribute(state, "originalDurationSamples"),
    samplesPerPixel: numericAttribute(state, "samplesPerPixel"),
    sourceOffsetSamples: numericAttribute(state, "trimmedStartSamples"),
    timelineStartSamples: numericAttribute(state, "timelineStartSamples"),
  });
}

/**
 * The baseline gives one number, its count of audio source starts. With 2 starts then and 3 now
 * the predicate receives both counts, not the difference.
 */
export function stateMatchesExpectedTrimmedPlayback(state: State, baseline: State) {
  return matchesExpectedTrimmedPlayback({
    audioSourceStarts: numericAttribute(state, "audioSourceStarts"),
    baselineAudioSourceStarts: numericAttribute(baseline, "audioSourceStarts"),
    lastAudioSourceOffsetSeconds: numericAttribute(state, "lastAudioSourceOffsetSeconds"),
    lastAudioSourceScheduleDelaySeconds: numericAttribute(
      state,
      "lastAudioSourceScheduleDelaySeconds",
    ),
    sampleRate: numericAttribute(state, "sampleRate"),
    sourceOffsetSamples: numericAttribute(state, "trimmedStartSamples"),
  });
}

/**
 * A null endpoint gives false before the predicate is called. Otherwise the endpoint's fields are
 * spread over playbackStarted and would win if they held that name.
 */
export function stateMatchesExpectedPlaybackEndpoint(state: State) {
  const playbackStarted = reports(state, { playbackStarted: true });
  return (
    state.playbackEndpoint !== null &&
    matchesExpectedPlaybackEndpoint({ playbackStarted, ...state.playbackEndpoint })
  );
}
