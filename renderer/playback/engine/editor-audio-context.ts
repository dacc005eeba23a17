import type { PeakStore } from "../../../shared/peaks/peak-store";

/** The rate of the shared context, and so of every decoded buffer and every timeline. */
const EDITOR_SAMPLE_RATE = 48_000;

let shared: AudioContext | undefined;

/** The one audio context of this page. */
export function editorAudioContext() {
  if (!shared || shared.state === "closed") {
    shared = new AudioContext({ sampleRate: EDITOR_SAMPLE_RATE });
  }
  requireTimelineRate(shared.sampleRate);
  return shared;
}

/** Engines made before this hold the closed context and have to be replaced. */
export async function closeEditorAudioContext() {
  const context = shared;
  shared = undefined;
  if (context && context.state !== "closed") await context.close();
}

/** Takes `bytes` away from the caller: their length is 0 afterwards. */
export async function decodeEditorAudio(bytes: ArrayBuffer, context = editorAudioContext()) {
  const audio = await context.decodeAudioData(bytes);
  if (audio.sampleRate !== context.sampleRate) {
    throw new Error("The decoded audio does not match the editor timeline.");
  }
  return audio;
}

/** The zoom at which a timeline shows one of these peaks per pixel. */
export function timelineSamplesPerPixel(
  peaks: Pick<PeakStore, "scale" | "sample_rate">,
  timelineRateHz: number,
) {
  requireTimelineRate(timelineRateHz);
  return Math.max(1, Math.ceil((peaks.scale * timelineRateHz) / peaks.sample_rate));
}

function requireTimelineRate(rateHz: number) {
  if (!Number.isFinite(rateHz) || rateHz <= 0) {
    throw new Error("The generated audio editor timeline has an invalid sample rate.");
  }
}
