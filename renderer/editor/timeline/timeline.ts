import type { TimelineAudioEngine, TimelineClip } from "../../playback/engine/timeline-engine";
import { Store } from "../../ui/store";

interface TimelineState {
  /** It has an engine, and can play. */
  isReady: boolean;
  isPlaying: boolean;
  isLoopEnabled: boolean;
  samplesPerPixel: number;
  canZoomIn: boolean;
  canZoomOut: boolean;
}

export interface TimelineOptions {
  clip: TimelineClip;
  samplesPerPixel: number;
  /** Ascending. Without them the timeline can't zoom. */
  zoomLevels?: readonly number[];
}

/** Where the clip begins and ends on the timeline, in seconds. */
export function clipSeconds({ startSample, durationSamples, sampleRate }: TimelineClip) {
  return {
    start: startSample / sampleRate,
    end: (startSample + durationSamples) / sampleRate,
  };
}

/**
 * Transport, zoom and scrolling of one clip on its timeline. The state changes seldom. The time
 * changes with every frame, and goes to those who `followTime`.
 */
export class Timeline {
  readonly state: Store<TimelineState>;
  readonly sampleRate: number;
  /** The view puts its own here. */
  scrollContainer: HTMLElement | null = null;
  readonly #zoomLevels: readonly number[];
  readonly #timeListeners = new Set<(time: number) => void>();
  #engine: TimelineAudioEngine | undefined;
  #clip: TimelineClip;
  /** Rises with every play and pause, so that a play can tell that it was overtaken. */
  #wish = 0;
  #frame = 0;
  #endTimer: ReturnType<typeof setTimeout> | undefined;
  #scrollAfterZoom: number | undefined;

  constructor({ clip, samplesPerPixel, zoomLevels = [samplesPerPixel] }: TimelineOptions) {
    this.#clip = clip;
    this.sampleRate = clip.sampleRate;
    this.#zoomLevels = zoomLevels;
    this.state = new Store({
      isReady: false,
      isPlaying: false,
      isLoopEnabled: false,
      ...this.#zoomState(samplesPerPixel),
    });
  }

  /** Plays through this engine, until the function that it answers disposes of it. */
  open(engine: TimelineAudioEngine) {
    this.#engine = engine;
    this.#load(engine);
    this.state.set({ isReady: true });
    return () => {
      this.pause();
      engine.dispose();
      this.#engine = undefined;
      this.state.set({ isReady: false });
    };
  }

  /** Calls back now, with every frame while playing, and whenever the playhead is moved. */
  followTime(listener: (time: number) => void) {
    this.#timeListeners.add(listener);
    listener(this.getCurrentTime());
    return () => void this.#timeListeners.delete(listener);
  }

  getClip() {
    return this.#clip;
  }

  /** Another clip than before ends playback. */
  setClip(clip: TimelineClip) {
    if (clip === this.#clip) return;
    if (this.state.current.isPlaying) this.pause();
    this.#clip = clip;
    if (this.#engine) this.#load(this.#engine);
  }

  getCurrentTime() {
    return this.#engine?.getCurrentTime() ?? 0;
  }

  /** Ends playback. */
  setCurrentTime(time: number) {
    this.pause();
    this.#engine?.seek(time);
    this.#reportTime();
  }

  /** Unless it loops, it stops by itself at the clip's end, and leaves the playhead there. */
  async play(startSeconds: number) {
    const wish = ++this.#wish;
    const engine = this.#engine;
    await engine?.init();
    if (!engine || wish !== this.#wish) return;
    const { end } = clipSeconds(this.#clip);
    engine.play(startSeconds, this.state.current.isLoopEnabled ? undefined : end);
    this.state.set({ isPlaying: true });
    this.reveal(startSeconds);
    this.#watch();
  }

  /** Also calls off a play that has not begun to sound. */
  pause() {
    this.#wish++;
    this.#stopWatching();
    this.#engine?.pause();
    if (!this.state.current.isPlaying) return;
    this.state.set({ isPlaying: false });
    this.#reportTime();
  }

  /** What loops is the clip. */
  setLoopEnabled(isLoopEnabled: boolean) {
    const { start, end } = clipSeconds(this.#clip);
    this.#engine?.setLoop(isLoopEnabled, start, end);
    this.state.set({ isLoopEnabled });
    if (this.state.current.isPlaying) this.#watch();
  }

  zoomIn() {
    this.#zoomAroundAnchor(
      this.#zoomLevels.findLast((it) => it < this.state.current.samplesPerPixel),
    );
  }

  zoomOut() {
    this.#zoomAroundAnchor(this.#zoomLevels.find((it) => it > this.state.current.samplesPerPixel));
  }

  /** Shows the timeline from its start, at this level. */
  setZoomLevel(samplesPerPixel: number) {
    this.#scrollAfterZoom = 0;
    this.state.set(this.#zoomState(samplesPerPixel));
  }

  /** For the view, once it has the width of the new level: only then can it scroll there. */
  finishZoom() {
    if (this.#scrollAfterZoom !== undefined) this.scrollTo(this.#scrollAfterZoom);
    this.#scrollAfterZoom = undefined;
  }

  scrollTo(leftPx: number) {
    if (this.scrollContainer) this.scrollContainer.scrollLeft = leftPx;
  }

  /** Scrolls only when that time is out of sight. */
  reveal(time: number) {
    if (!this.scrollContainer || this.#isInView(time)) return;
    this.scrollTo(this.pixelAt(time) - this.scrollContainer.clientWidth / 10);
  }

  pixelAt(time: number) {
    return (time * this.sampleRate) / this.state.current.samplesPerPixel;
  }

  timeAt(pixel: number) {
    return (pixel * this.state.current.samplesPerPixel) / this.sampleRate;
  }

  /** Before the clip, the playhead is shown at its start, where playback would begin. */
  playheadTime() {
    return Math.max(clipSeconds(this.#clip).start, this.getCurrentTime());
  }

  /** The engine mixes tracks, and here has one. */
  #load(engine: TimelineAudioEngine) {
    const { id, name } = this.#clip;
    engine.setTracks([
      { id, name, muted: false, soloed: false, volume: 1, pan: 0, clips: [this.#clip] },
    ]);
    const { start, end } = clipSeconds(this.#clip);
    engine.setLoop(this.state.current.isLoopEnabled, start, end);
  }

  #isInView(time: number) {
    const { scrollLeft = 0, clientWidth = 0 } = this.scrollContainer ?? {};
    const offset = this.pixelAt(time) - scrollLeft;
    return offset >= 0 && offset <= clientWidth;
  }

  /** The playhead keeps its place if it is in view, else the middle does. */
  #zoomAroundAnchor(samplesPerPixel: number | undefined) {
    if (samplesPerPixel === undefined) return;
    const { scrollLeft = 0, clientWidth = 0 } = this.scrollContainer ?? {};
    const playhead = this.playheadTime();
    const anchor = this.#isInView(playhead) ? this.pixelAt(playhead) : scrollLeft + clientWidth / 2;
    const growth = this.state.current.samplesPerPixel / samplesPerPixel;
    this.#scrollAfterZoom = anchor * growth - (anchor - scrollLeft);
    this.state.set(this.#zoomState(samplesPerPixel));
  }

  #zoomState(samplesPerPixel: number) {
    return {
      samplesPerPixel,
      canZoomIn: this.#zoomLevels.some((level) => level < samplesPerPixel),
      canZoomOut: this.#zoomLevels.some((level) => level > samplesPerPixel),
    };
  }

  #watch() {
    this.#stopWatching();
    let shownTime = this.getCurrentTime();
    const onFrame = () => {
      if (this.#finishAtEnd()) return;
      this.#frame = requestAnimationFrame(onFrame);
      const time = this.getCurrentTime();
      // The view turns the page with the playhead, unless the user has scrolled away from it.
      if (this.#isInView(shownTime)) this.reveal(time);
      shownTime = time;
      this.#reportTime();
    };
    // A hidden window gets no animation frames, and still has to notice the end.
    const awaitEnd = () => {
      if (this.state.current.isLoopEnabled || this.#finishAtEnd()) return;
      const remainingMs = (clipSeconds(this.#clip).end - this.getCurrentTime()) * 1000;
      this.#endTimer = setTimeout(awaitEnd, Math.max(10, remainingMs));
    };
    this.#frame = requestAnimationFrame(onFrame);
    awaitEnd();
  }

  #finishAtEnd() {
    const { end } = clipSeconds(this.#clip);
    const hasRunOut = !this.state.current.isLoopEnabled && this.getCurrentTime() >= end;
    if (hasRunOut) this.pause();
    return hasRunOut;
  }

  #stopWatching() {
    cancelAnimationFrame(this.#frame);
    clearTimeout(this.#endTimer);
  }

  #reportTime() {
    const time = this.getCurrentTime();
    for (const listener of this.#timeListeners) listener(time);
  }
}
