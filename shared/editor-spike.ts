// What the editor's self-test page and the host that drives it agree on.

export const EDITOR_SPIKE_PATH = "/__editor-spike";

/** The fixture is a mono WAV file of this rate and length. */
export const EDITOR_SPIKE_SOURCE_SAMPLE_RATE = 44_100;
export const EDITOR_SPIKE_SOURCE_FRAME_COUNT = 33_075;
export const EDITOR_SPIKE_DECODED_SAMPLE_RATE = 48_000;
export const EDITOR_SPIKE_TIMELINE_SAMPLES_PER_PIXEL = 256;
/** Coarser peaks than these would leave pixels of the timeline without one of their own. */
export const EDITOR_SPIKE_MAX_PEAK_SAMPLES_PER_PIXEL = Math.round(
  (EDITOR_SPIKE_TIMELINE_SAMPLES_PER_PIXEL * EDITOR_SPIKE_SOURCE_SAMPLE_RATE) /
    EDITOR_SPIKE_DECODED_SAMPLE_RATE,
);

export type EditorSpikeAction = "load" | "reload" | "switch" | "dispose";

/** What the page publishes about itself. Each member is a `data-` attribute of its root. */
export interface EditorSpikeReport extends EditorSpikeProbeSnapshot {
  ready: boolean;
  interactionReady: boolean;
  loading: boolean;
  disposed: boolean;
  bufferPresent: boolean;
  audioContextState: "none" | "running" | "closing" | "closed";
  activeEditorMounts: number;
  editorMounts: number;
  variationNumber: number;
  originalDurationSamples: number;
  sourceSampleRate: number;
  sourceFrameCount: number;
  sampleRate: number;
  decodedFrameCount: number;
  samplesPerPixel: number;
  precomputedPeaks: boolean;
  peakSampleRate: number;
  peakSourceFrameCount: number;
  peakSamplesPerPixel: number;
  peakChannels: number;
  peakBits: number;
  trimmedStartSamples: number;
  trimmedDurationSamples: number;
  trimCommitRevision: number;
  persistedTrimStartFrame: number;
  persistedTrimEndFrame: number;
  timelineStartSamples: number;
  playbackStarted: boolean;
  error: string;
}

/** The counts of workers and addresses take in only those that compute peaks. */
export interface EditorSpikeProbeSnapshot {
  workersCreated: number;
  workersTerminated: number;
  workerMessages: number;
  workerErrors: number;
  activePeakObjectUrls: number;
  audioSourceStarts: number;
  audioSourceStops: number;
  activeAudioSources: number;
  maxConcurrentAudioSources: number;
  /** These two are -1 before the first start. */
  lastAudioSourceOffsetSeconds: number;
  lastAudioSourceScheduleDelaySeconds: number;
}

/** "peakBits" is published as "data-peak-bits". */
export function editorSpikeAttributeName(member: string) {
  return `data-${member.replace(/[A-Z]/g, (capital) => `-${capital.toLowerCase()}`)}`;
}
