/*
 * Drives the trim editor through one long scenario and turns what it saw into a report of
 * findings. Each step sends gestures, waits for the page to show the expected state and keeps
 * snapshots, which later steps use as baselines for layout, clock or source counts. The order is
 * fixed: a step relies on the trim, the silence and the number of editor mounts that the steps
 * before it left behind. A state that doesn't come in time throws, so a report exists only when
 * the waits have succeeded.
 */
import { setTimeout as delay } from "node:timers/promises";
import type { BrowserWindow } from "#desktop";
import {
  EDITOR_SPIKE_SOURCE_FRAME_COUNT,
  type EditorSpikeReport,
} from "../../../shared/editor-spike";
import {
  sendTrustedBoundaryDrag,
  sendTrustedBoundaryKeyboardGesture,
  sendTrustedClick,
  sendTrustedClipHeaderDrag,
  sendTrustedPlaybackSpace,
} from "./gestures";
import {
  attribute,
  numericAttribute,
  reports,
  type EditorSpikeRendererState as State,
  waitForRendererState,
} from "./probe";
import {
  stateMatchesExpectedAccessibleTrimHandles,
  stateMatchesExpectedPersistedSourceTrim,
  stateMatchesExpectedPlaybackEndpoint,
  stateMatchesExpectedPrecomputedPeaks,
  stateMatchesExpectedSourceAlignedTrimLayout,
  stateMatchesExpectedTrimmedPlayback,
} from "./state-predicates";

const FULL_PERSISTED_TRIM = {
  persistedTrimStartFrame: 0,
  persistedTrimEndFrame: EDITOR_SPIKE_SOURCE_FRAME_COUNT,
};
const PLAYING = { playbackStarted: true, activeAudioSources: 1 };
const SILENT = { playbackStarted: false, activeAudioSources: 0 };

/** Plays the whole script on the self-test page. The first expectation that isn't met ends it. */
export async function verifyPackagedEditorSpike(window: BrowserWindow) {
  const loaded = await loadFixture(window);
  const { keyboardCancelled, keyboardCommitted } = await trimByKeyboard(window, loaded);
  const { leftTrimmed, leftRemounted } = await trimLeftByPointer(window, loaded);
  const { spacebarStarted, spacebarPaused } = await playBySpace(window, leftRemounted);
  const leftPlayback = await playLeftTrim(window, loaded, leftRemounted);
  const { restoredAfterPlayback, restoredPlayback } = await untrimWhilePlaying(
    window,
    leftPlayback,
  );
  const switched = await switchVariation(window);
  const { rightTrimmed, remounted } = await trimRightByPointer(window, switched);
  const rightPlaybackCompleted = await playToRightTrim(window);
  const disposed = await dispose(window);

  // Without an endpoint both become NaN, and so does the delta in the report, where 0 would look
  // like a perfect hit.
  const { playheadLeft = Number.NaN, rightBoundaryRight = Number.NaN } =
    rightPlaybackCompleted.playbackEndpoint ?? {};
  // The findings given as plain true or as a fixed count state what the waits above already
  // enforced: reaching this line means that they passed. The two remounts are the two reloads, one
  // after each pointer trim. The rest is read from the snapshot of the step it belongs to, not
  // from the page as it is now.
  return {
    authenticatedAudioLoaded: true,
    authenticatedPeaksLoaded: reports(loaded, { precomputedPeaks: true }),
    audioContextStateAfterGesture: attribute(loaded, "audioContextState"),
    keyboardTrimAccessible: stateMatchesExpectedAccessibleTrimHandles(loaded),
    keyboardTrimCancelled: reports(keyboardCancelled, { persistedTrimStartFrame: 0 }),
    keyboardTrimCommitted: numericAttribute(keyboardCommitted, "persistedTrimStartFrame") > 0,
    ...presentationFindings(loaded),
    spacebarStartedPlayback: reports(spacebarStarted, { playbackStarted: true }),
    spacebarPausedPlayback: reports(spacebarPaused, SILENT),
    editorMounts: numericAttribute(remounted, "editorMounts"),
    activeEditorMountsAfterSwitch: numericAttribute(switched, "activeEditorMounts"),
    originalDurationSamples: numericAttribute(loaded, "originalDurationSamples"),
    trimmedDurationSamples: numericAttribute(rightTrimmed, "trimmedDurationSamples"),
    trimmedStartSamples: numericAttribute(leftTrimmed, "trimmedStartSamples"),
    leftTrimTimelineStartSamples: numericAttribute(leftRemounted, "timelineStartSamples"),
    leftTrimStartFrame: numericAttribute(leftTrimmed, "persistedTrimStartFrame"),
    leftTrimEndFrame: numericAttribute(leftTrimmed, "persistedTrimEndFrame"),
    leftTrimPlaybackStarted: true,
    leftTrimSourceOffsetSeconds:
      numericAttribute(leftRemounted, "trimmedStartSamples") /
      numericAttribute(leftRemounted, "sampleRate"),
    leftTrimScheduledOffsetSeconds: numericAttribute(leftPlayback, "lastAudioSourceOffsetSeconds"),
    leftTrimScheduleDelaySeconds: numericAttribute(
      leftPlayback,
      "lastAudioSourceScheduleDelaySeconds",
    ),
    trimResetStoppedPlayback: reports(restoredAfterPlayback, SILENT),
    trimResetPlaybackSourceOffsetSeconds: numericAttribute(
      restoredPlayback,
      "lastAudioSourceOffsetSeconds",
    ),
    maxConcurrentAudioSources: numericAttribute(restoredPlayback, "maxConcurrentAudioSources"),
    persistedTrimRemounts: 2,
    clipHeaderMovementBlocked: true,
    playbackStarted: true,
    rightTrimPlaybackCompleted: reports(rightPlaybackCompleted, { playbackStarted: false }),
    rightTrimPlaybackEndpointPixelDelta: playheadLeft - rightBoundaryRight,
    rightTrimPlayheadLeft: playheadLeft,
    rightTrimBoundaryRight: rightBoundaryRight,
    rightTrimStartFrame: numericAttribute(rightTrimmed, "persistedTrimStartFrame"),
    rightTrimEndFrame: numericAttribute(rightTrimmed, "persistedTrimEndFrame"),
    sourceSampleRate: numericAttribute(rightPlaybackCompleted, "sourceSampleRate"),
    decodedSampleRate: numericAttribute(rightPlaybackCompleted, "sampleRate"),
    ...numbersOf(loaded, "peakSampleRate", "peakSourceFrameCount", "peakSamplesPerPixel"),
    ...numbersOf(loaded, "peakChannels", "peakBits"),
    variationSwitches: numericAttribute(switched, "variationNumber") - 1,
    ...numbersOf(remounted, "workersCreated", "workerMessages", "workerErrors"),
    workersTerminated: numericAttribute(disposed, "workersTerminated"),
    activePeakObjectUrlsAfterDispose: numericAttribute(disposed, "activePeakObjectUrls"),
    decodedBufferReleased: reports(disposed, { bufferPresent: false }),
  };
}

async function loadFixture(window: BrowserWindow) {
  // A click on a missing or disabled action throws at once, so the load button must first be there
  // and enabled.
  await waitForRendererState(
    window,
    "the editor-spike route",
    ({ mounted, actions }) => mounted && actions.some((it) => it.action === "load" && !it.disabled),
  );
  await delay(250);
  await sendTrustedClick(window, "load");
  // The presentation findings mix booleans with two measured widths. Only false is looked for, so
  // the widths themselves are reported but not judged by that line. The audio context has to be
  // running, which browsers tie to a user gesture; here the click is that gesture.
  const loaded = await waitForRendererState(
    window,
    "authenticated audio and precomputed peaks with a mounted editor",
    (state) =>
      isMounted(state, { editorMounts: 1, bufferPresent: true, audioContextState: "running" }) &&
      reports(state, FULL_PERSISTED_TRIM) &&
      timelineFollowsTrim(state) &&
      !Object.values(presentationFindings(state)).includes(false) &&
      state.clip?.headerPointerEvents === "none" &&
      stateMatchesExpectedAccessibleTrimHandles(state),
  );
  await delay(100);
  return loaded;
}

/** A step of 10 ms that is cancelled, one of 50 ms that is kept, and the same step back. */
async function trimByKeyboard(window: BrowserWindow, loaded: State) {
  const isAsLoaded = (state: State) =>
    isUntrimmed(state) && reports(state, numbersOf(loaded, "trimmedDurationSamples"));

  await sendTrustedBoundaryKeyboardGesture(window, {
    edge: "left",
    activateWith: "Enter",
    direction: "right",
    // At 48,000 decoded samples per second, 10 milliseconds are 480 samples. During the hold the
    // trim start has already moved while the saved trim is still the full one, so a cancel has
    // nothing to undo in what is saved.
    afterMove: (state) => reports(state, { trimmedStartSamples: 480, ...FULL_PERSISTED_TRIM }),
    finish: "cancel",
  });
  const keyboardCancelled = await waitForRendererState(
    window,
    "cancelled keyboard trim restoration",
    isAsLoaded,
  );

  // With Shift a step is 50 milliseconds: 2400 decoded samples, or 2205 source frames at 44,100
  // per second.
  const keptStep = { edge: "left", accelerated: true, finish: "commit" } as const;
  await sendTrustedBoundaryKeyboardGesture(window, {
    ...keptStep,
    direction: "right",
    afterMove: (state) => reports(state, { trimmedStartSamples: 2400, persistedTrimStartFrame: 0 }),
  });
  // The start frame has to stand after the spread, where it replaces the full trim's 0. The other
  // way round, the wait would ask for a saved start that hasn't moved.
  const keyboardCommitted = await waitForRendererState(
    window,
    "committed keyboard trim",
    (state) =>
      reports(state, {
        ...FULL_PERSISTED_TRIM,
        trimmedStartSamples: 2400,
        persistedTrimStartFrame: 2205,
      }) && stateMatchesExpectedPersistedSourceTrim(state),
  );

  await sendTrustedBoundaryKeyboardGesture(window, { ...keptStep, direction: "left" });
  await waitForRendererState(window, "keyboard trim restoration to the full source", isAsLoaded);
  return { keyboardCancelled, keyboardCommitted };
}

async function trimLeftByPointer(window: BrowserWindow, loaded: State) {
  await sendTrustedBoundaryDrag(window, "left");
  // Waits for the saved frames and the drawn layout together. The frame where the drag lands
  // depends on the clip's width in pixels, so it only has to be above 0 and agree with the decoded
  // samples.
  const leftTrimmed = await waitForRendererState(
    window,
    "committed left sample-frame trim",
    (state) =>
      numericAttribute(state, "persistedTrimStartFrame") > 0 &&
      reports(state, { persistedTrimEndFrame: EDITOR_SPIKE_SOURCE_FRAME_COUNT }) &&
      stateMatchesExpectedPersistedSourceTrim(state) &&
      stateMatchesExpectedSourceAlignedTrimLayout(state, loaded, "left"),
  );

  await sendTrustedClipHeaderDrag(window);
  // The state before this drag fits as well, so the wait can return at once. What gives a wrong
  // movement time to appear is the pause at the end of the gesture.
  await waitForRendererState(
    window,
    "blocked clip-header movement",
    (state) =>
      state.clip?.headerPointerEvents === "none" &&
      reports(state, numbersOf(leftTrimmed, "trimmedStartSamples", "trimmedDurationSamples")) &&
      reports(state, persistedTrimOf(leftTrimmed)) &&
      timelineFollowsTrim(state) &&
      state.clip.leftGap === leftTrimmed.clip?.leftGap &&
      state.clip.rightGap === leftTrimmed.clip.rightGap,
  );

  await sendTrustedClick(window, "reload");
  const leftRemounted = await waitForRendererState(
    window,
    "persisted left trim remount",
    (state) =>
      isMounted(state, { variationNumber: 1, editorMounts: 2, ...persistedTrimOf(leftTrimmed) }) &&
      stateMatchesExpectedSourceAlignedTrimLayout(state, loaded, "left"),
  );
  return { leftTrimmed, leftRemounted };
}

async function playBySpace(window: BrowserWindow, resting: State) {
  const clockOf = (state: State) => state.presentation?.clockText ?? "";
  await sendTrustedPlaybackSpace(window);
  // The clock has to differ from its resting text and can't be empty, so playback that is reported
  // as started but doesn't advance fails. Empty text also stands for a page without a
  // presentation.
  const spacebarStarted = await waitForRendererState(
    window,
    "Spacebar playback start with an advancing clock",
    (state) => reports(state, PLAYING) && !["", clockOf(resting)].includes(clockOf(state)),
  );
  await sendTrustedPlaybackSpace(window);
  const spacebarPaused = await waitForRendererState(window, "Spacebar playback pause", (state) =>
    reports(state, SILENT),
  );
  return { spacebarStarted, spacebarPaused };
}

async function playLeftTrim(window: BrowserWindow, loaded: State, leftRemounted: State) {
  // Space left playback paused part of the way in. Stop comes before play because the check wants
  // the new source to begin at the trim's offset, not at the place of the pause.
  await sendTrustedClick(window, "stop");
  await sendTrustedClick(window, "play");
  return waitForRendererState(
    window,
    "left-trimmed playback at its source-aligned timeline position",
    (state) =>
      reports(state, {
        playbackStarted: true,
        ...numbersOf(leftRemounted, "trimmedStartSamples"),
      }) &&
      timelineFollowsTrim(state) &&
      stateMatchesExpectedTrimmedPlayback(state, loaded),
  );
}

/** Taking hold of a handle stops the sound. Eight steps are more than enough to reach the start. */
async function untrimWhilePlaying(window: BrowserWindow, leftPlayback: State) {
  // Eight accelerated steps cover 8 × 2400 = 19,200 decoded samples. The movement must end at
  // exactly 0, so steps beyond the clip's start have to be held there.
  await sendTrustedBoundaryKeyboardGesture(window, {
    edge: "left",
    direction: "left",
    accelerated: true,
    moves: 8,
    afterMove: (state) => reports(state, { trimmedStartSamples: 0 }),
    finish: "commit",
  });
  const restoredAfterPlayback = await waitForRendererState(
    window,
    "active playback to stop before restoring the full source trim",
    (state) => reports(state, SILENT) && isUntrimmed(state),
  );

  await sendTrustedClick(window, "play");
  // The count from the earlier playback tells a new source from the old one: it must have risen
  // after the click. The published maximum of 1 rules out two sources at the same time.
  const earlierStarts = numericAttribute(leftPlayback, "audioSourceStarts");
  const restoredPlayback = await waitForRendererState(
    window,
    "restored full-source playback from source and timeline zero",
    (state) =>
      reports(state, {
        ...PLAYING,
        lastAudioSourceOffsetSeconds: 0,
        maxConcurrentAudioSources: 1,
      }) && numericAttribute(state, "audioSourceStarts") > earlierStarts,
  );

  await sendTrustedClick(window, "stop");
  await waitForRendererState(
    window,
    "restored playback to stop without a remaining source",
    (state) => reports(state, SILENT),
  );
  return { restoredAfterPlayback, restoredPlayback };
}

async function switchVariation(window: BrowserWindow) {
  await sendTrustedClick(window, "switch");
  // A third mount with one active editor, which isMounted asks for, shows that the previous one is
  // gone. The second variation must come up with its full trim, untouched by what was done to the
  // first.
  const switched = await waitForRendererState(
    window,
    "variation switch and previous editor cleanup",
    (state) =>
      isMounted(state, { variationNumber: 2, editorMounts: 3, timelineStartSamples: 0 }) &&
      isUntrimmed(state),
  );
  await delay(100);
  return switched;
}

async function trimRightByPointer(window: BrowserWindow, switched: State) {
  await sendTrustedBoundaryDrag(window, "right");
  // Measured against the snapshot after the switch, since that is this variation's untrimmed
  // layout. Only the end may have moved: the start stays at frame 0.
  const rightTrimmed = await waitForRendererState(
    window,
    "committed right sample-frame trim",
    (state) =>
      reports(state, { trimmedStartSamples: 0, persistedTrimStartFrame: 0 }) &&
      numericAttribute(state, "persistedTrimEndFrame") < EDITOR_SPIKE_SOURCE_FRAME_COUNT &&
      stateMatchesExpectedPersistedSourceTrim(state) &&
      stateMatchesExpectedSourceAlignedTrimLayout(state, switched, "right"),
  );

  await sendTrustedClick(window, "reload");
  // The fourth mount, after the load, the first reload and the switch.
  const remounted = await waitForRendererState(
    window,
    "persisted right trim remount",
    (state) =>
      isMounted(state, { variationNumber: 2, editorMounts: 4, ...persistedTrimOf(rightTrimmed) }) &&
      stateMatchesExpectedSourceAlignedTrimLayout(state, switched, "right"),
  );
  return { rightTrimmed, remounted };
}

async function playToRightTrim(window: BrowserWindow) {
  await sendTrustedClick(window, "play");
  // Playback must be seen running first. The endpoint check wants it to be over, and that is also
  // so before the click takes effect.
  await waitForRendererState(window, "user-gesture playback", (state) =>
    reports(state, { playbackStarted: true }),
  );
  return waitForRendererState(
    window,
    "right-trimmed playback to stop at the visible trim boundary",
    stateMatchesExpectedPlaybackEndpoint,
  );
}

async function dispose(window: BrowserWindow) {
  await sendTrustedClick(window, "dispose");
  // Expected zeros also fit attributes that aren't published, so the disposed flag, the released
  // buffer and the closed context are what show that disposal took place.
  return waitForRendererState(window, "editor resource disposal", (state) =>
    reports(state, {
      disposed: true,
      bufferPresent: false,
      audioContextState: "closed",
      activeEditorMounts: 0,
      workersCreated: 0,
      workersTerminated: 0,
      workerMessages: 0,
      workerErrors: 0,
      activePeakObjectUrls: 0,
    }),
  );
}

/** One editor, ready for the pointer, that shows the saved trim with the host's peaks. */
function isMounted(state: State, expected: Partial<EditorSpikeReport>) {
  // The caller's values are spread last, so they win over the three defaults.
  return (
    reports(state, { ready: true, interactionReady: true, activeEditorMounts: 1, ...expected }) &&
    stateMatchesExpectedPrecomputedPeaks(state) &&
    stateMatchesExpectedPersistedSourceTrim(state)
  );
}

function isUntrimmed(state: State) {
  const trimmedDurationSamples = numericAttribute(state, "originalDurationSamples");
  return (
    reports(state, { trimmedStartSamples: 0, trimmedDurationSamples, ...FULL_PERSISTED_TRIM }) &&
    stateMatchesExpectedPersistedSourceTrim(state)
  );
}

/**
 * A trim of 2400 samples must also start the clip 2400 samples along the timeline, so cutting the
 * head doesn't slide the rest to the left.
 */
function timelineFollowsTrim(state: State) {
  return reports(state, { timelineStartSamples: numericAttribute(state, "trimmedStartSamples") });
}

/**
 * Gates the loaded state and fills the report by the same rules. Without a presentation the
 * booleans are false and the widths NaN, so the wait for the loaded editor goes on. The stroke may
 * differ from the handle's height by half a pixel, as layout can give fractions.
 */
function presentationFindings({ presentation: seen }: State) {
  return {
    timelineHidden: seen?.timeScaleHeight === 0,
    playbackClockVisible: seen?.clockLabel === "Playback position" && seen.clockText !== "",
    fullHeightTrimHandles:
      seen?.boundaryStrokeTop === 0 &&
      seen.boundaryStrokeBottom === 0 &&
      seen.boundaryStrokeWidth === 4 &&
      Math.abs(seen.boundaryStrokeHeight - seen.boundaryHeight) <= 0.5 &&
      seen.boundaryZIndex > 110,
    trimHandleStrokeWidth: seen?.boundaryStrokeWidth ?? Number.NaN,
    thinPlayhead: seen?.playheadWidth === 1,
    playheadWidth: seen?.playheadWidth ?? Number.NaN,
  };
}

function persistedTrimOf(state: State) {
  return numbersOf(state, "persistedTrimStartFrame", "persistedTrimEndFrame");
}

/**
 * Takes numbers from one state as an expectation for reports, so a later state can be asked to
 * show the same values. Text that isn't a number becomes NaN, which no later state can match.
 */
function numbersOf<Name extends keyof EditorSpikeReport>(state: State, ...names: Name[]) {
  const entries = names.map((name) => [name, numericAttribute(state, name)]);
  return Object.fromEntries(entries) as Record<Name, number>;
}
