/*
 * Plays the part of one decoded file between two trim bounds through the timeline engine, and
 * tells its owner the time and the end. A play waits for the engine, starts the sound and then
 * sets two watchers going: an animation-frame loop that reports the time, and an interval for when
 * no frames come. Both go through the same end check, so the first to see the end pauses the
 * engine, stops the other and reports the finish.
 */
import { decodeEditorAudio } from "./editor-audio-context";
import {
  createTimelineAudioEngine,
  type TimelineAudioEngine,
  type TimelineTrack,
} from "./timeline-engine";
import { clampToView, playbackStartInView, type TrimBounds } from "./trim-view";

interface TrimmedPreviewPlayerOptions {
  bounds: TrimBounds;
  onTime(time: number, playing: boolean): void;
  onFinish(): void;
  context?: AudioContext;
}

/** A hidden window gets no animation frames, and still has to notice the end. */
const WATCHDOG_INTERVAL_MS = 1000;

/** Plays the trimmed range of one decoded file. Its timeline is the whole file. */
class TrimmedPreviewPlayer {
  readonly #options: TrimmedPreviewPlayerOptions;
  readonly #bounds: TrimBounds;
  readonly #engine: TimelineAudioEngine;
  #looping = false;
  #destroyed = false;
  /** Rises with every play and pause, so that a play can tell that it was overtaken. */
  #wish = 0;
  #frame = 0;
  #watchdog: ReturnType<typeof setInterval> | undefined;

  constructor(options: TrimmedPreviewPlayerOptions) {
    this.#options = options;
    this.#bounds = options.bounds;
    this.#engine = createTimelineAudioEngine(options.context);
    this.#engine.seek(options.bounds.startSeconds);
  }

  getCurrentTime() {
    return this.#engine.getCurrentTime();
  }

  /** Uses the bytes up: another try needs them fetched again. */
  async loadAudio(bytes: ArrayBuffer) {
    const audio = await decodeEditorAudio(bytes, this.#engine.audioContext);
    if (!this.#destroyed) this.#engine.setTracks([previewTrackOf(audio)]);
  }

  async play() {
    const wish = ++this.#wish;
    await this.#engine.init();
    // The wait above leaves room for a pause, a newer play or a destroy. Of two quick plays the
    // first holds wish 1, finds 2 and gives up, so the sound starts once.
    if (this.#destroyed || wish !== this.#wish) return;
    this.#playFrom(playbackStartInView(this.#bounds, this.getCurrentTime(), false));
    // A play on top of a running one would otherwise overwrite the old handles and leave that
    // interval and frame loop out of reach.
    this.#stopWatching();
    this.#watchdog = setInterval(() => this.#finishAtEnd(), WATCHDOG_INTERVAL_MS);
    this.#tick();
  }

  pause() {
    this.#wish++;
    this.#stopWatching();
    if (this.#destroyed) return;
    this.#engine.pause();
    this.#options.onTime(this.getCurrentTime(), false);
  }

  seek(time: number) {
    if (this.#destroyed || !Number.isFinite(time)) return;
    const playing = this.#engine.isPlaying();
    // With bounds 2 to 6, a looping player sent to 6 goes back to 2. Without the loop it lands on
    // 6, and the check at the end of this method finishes it.
    const wraps = playing && this.#looping && time >= this.#bounds.endSeconds;
    const target = wraps ? this.#bounds.startSeconds : clampToView(this.#bounds, time);
    if (playing) this.#playFrom(target);
    else this.#engine.seek(target);
    this.#options.onTime(target, playing);
    this.#finishAtEnd();
  }

  setLoop(enabled: boolean) {
    if (this.#destroyed || enabled === this.#looping) return;
    // Asked before the flag changes, since a looping player never counts as run out. Sound that
    // passed the end unnoticed then starts again from the trim's start.
    const ranOut = this.#hasRunOut();
    this.#looping = enabled;
    this.#engine.setLoop(enabled, this.#bounds.startSeconds, this.#bounds.endSeconds);
    if (ranOut) this.#playFrom(this.#bounds.startSeconds);
  }

  setVolume(volume: number) {
    if (!this.#destroyed) this.#engine.setMasterVolume(volume);
  }

  destroy() {
    this.#destroyed = true;
    // With the flag already set, this cancels a waiting play and the watchers but neither touches
    // the engine nor reports a time.
    this.pause();
    this.#engine.dispose();
  }

  #playFrom(time: number) {
    this.#engine.play(time, this.#looping ? undefined : this.#bounds.endSeconds);
  }

  #tick() {
    if (!this.#engine.isPlaying() || this.#finishAtEnd()) return;
    // Asked for first, so that a listener who pauses in answer to the report cancels it.
    this.#frame = requestAnimationFrame(() => this.#tick());
    this.#options.onTime(this.getCurrentTime(), true);
  }

  #hasRunOut() {
    const { endSeconds } = this.#bounds;
    return !this.#looping && this.#engine.isPlaying() && this.getCurrentTime() >= endSeconds;
  }

  #finishAtEnd() {
    if (!this.#hasRunOut()) return false;
    // Paused before the callbacks run, so that a listener leading back here finds nothing playing
    // and the end is not reported twice.
    this.#engine.pause();
    this.#stopWatching();
    this.#options.onTime(this.#bounds.endSeconds, false);
    this.#options.onFinish();
    return true;
  }

  #stopWatching() {
    cancelAnimationFrame(this.#frame);
    clearInterval(this.#watchdog);
  }
}

export function createTrimmedPreviewPlayer(options: TrimmedPreviewPlayerOptions) {
  return new TrimmedPreviewPlayer(options);
}

function previewTrackOf(audioBuffer: AudioBuffer): TimelineTrack {
  const identity = { id: "preview", name: "Preview" };
  const clip = {
    ...identity,
    audioBuffer,
    sampleRate: audioBuffer.sampleRate,
    sourceDurationSamples: audioBuffer.length,
    durationSamples: audioBuffer.length,
    startSample: 0,
    offsetSamples: 0,
    gain: 1,
  };
  return { ...identity, muted: false, soloed: false, volume: 1, pan: 0, clips: [clip] };
}
