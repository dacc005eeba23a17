/*
 * Plays one audio element within optional bounds and keeps the Now Playing session in step with
 * it. A start can come from `play`, from a media key or from the element's own controls, and it
 * takes the session if another player has it. The lease tells whether this player still holds the
 * session, and a count of wishes tells a start that finishes late whether it is still wanted.
 * Changes end in `refresh`, which shows the session the new state.
 */
import {
  type NowPlayingInfo,
  type NowPlayingLease,
  type NowPlayingSession,
  nowPlayingSession,
} from "./now-playing";

interface MediaElementPlaybackOptions {
  metadata(): NowPlayingInfo;
  /** The seconds that may play; without it, all of the element. */
  bounds?(): { start: number; end: number };
  onPlaying?(playing: boolean): void;
  onSeek?(): void;
  onDeactivate?(): void;
  onError(error: Error): void;
  nowPlaying?: NowPlayingSession;
}

/** Binds a native audio element to the Now Playing session. */
export class MediaElementPlayback {
  readonly #options: MediaElementPlaybackOptions;
  #element: HTMLMediaElement | null = null;
  #stopListening: (() => void) | undefined;
  #lease: NowPlayingLease | undefined;
  /** Rises with every play and pause, so that a play can tell that it was overtaken. */
  #wish = 0;
  /**
   * Set while a start from `play` is under way, to tell it from the element's own controls.
   */
  #startingWish: number | undefined;
  #destroyed = false;

  constructor(options: MediaElementPlaybackOptions) {
    this.#options = options;
  }

  /** Takes the session, which silences whoever had it. */
  claim() {
    if (this.#destroyed) return;
    const { nowPlaying = nowPlayingSession, metadata, onDeactivate, onError } = this.#options;
    // With this object as the token, a repeated claim replaces the lease without deactivating
    // itself.
    this.#lease = nowPlaying.activate(this, {
      backend: "media-element",
      metadata,
      position: () => {
        const bounds = this.#bounds();
        const time = this.#element?.currentTime ?? bounds.start;
        return { ...bounds, time, playing: this.#isPlaying() };
      },
      play: () => this.play(),
      pause: () => this.pause(),
      stop: () => {
        this.pause();
        this.#seek(this.#bounds().start);
      },
      seek: (time) => this.#seek(time),
      deactivate: () => {
        this.pause();
        onDeactivate?.();
      },
      onError,
    });
  }

  async play() {
    const element = this.#element;
    if (this.#destroyed || !element) return;
    this.claim();
    // A later claim makes a new lease, so this start can see that it was replaced.
    const lease = this.#lease;
    const wish = ++this.#wish;
    this.#startingWish = wish;
    const isStillWanted = () => wish === this.#wish && lease === this.#lease && this.isCurrent();
    const { start, end } = this.#bounds();
    // Bounds of 2 to 6 move an element at 0 or at 6 to 2, and leave one at 4 where it is.
    if (element.currentTime < start || element.currentTime >= end || element.ended) {
      element.currentTime = start;
    }
    try {
      await element.play();
      if (isStillWanted()) this.#announce(true);
    } catch (error) {
      if (!isStillWanted()) return;
      this.#fail(error instanceof Error ? error : new Error("Playback could not start."));
    } finally {
      // An overtaken start must not clear the mark of a newer one.
      if (this.#startingWish === wish) this.#startingWish = undefined;
    }
  }

  pause() {
    // Makes a start under way unwanted, so its rejection is not reported as a failure.
    this.#wish++;
    this.#element?.pause();
    // An element that was already paused sends no event, so this is said here.
    this.#announce(false);
  }

  refresh() {
    this.#lease?.refresh();
  }

  isCurrent() {
    return !this.#destroyed && this.#lease?.isCurrent() === true;
  }

  attach(element: HTMLMediaElement | null) {
    // Comes before the pause, or the old element's pause event would still be announced.
    this.#stopListening?.();
    this.#element?.pause();
    this.#element = element;
    this.#stopListening = element ? this.#listenTo(element) : undefined;
    this.refresh();
  }

  destroy() {
    this.#destroyed = true;
    this.#wish++;
    this.attach(null);
    this.#lease?.release();
  }

  #listenTo(element: HTMLMediaElement) {
    const listeners = Object.entries({
      play: () => this.#onElementPlay(element),
      playing: () => {
        if (this.#isPlaying() && this.isCurrent()) this.#announce(true);
      },
      pause: () => this.#announce(false),
      ended: () => this.#announce(false),
      seeked: () => {
        this.#options.onSeek?.();
        this.refresh();
      },
      loadedmetadata: () => this.refresh(),
      durationchange: () => this.refresh(),
      timeupdate: () => {
        // Checked when the element reports its time, so the sound can run a little past the end.
        const end = this.#options.bounds?.().end ?? Infinity;
        if (this.#isPlaying() && element.currentTime >= end) this.pause();
      },
      error: () => this.#fail(new Error("Generated audio could not be played.")),
    });
    for (const [type, listener] of listeners) element.addEventListener(type, listener);
    return () => {
      for (const [type, listener] of listeners) element.removeEventListener(type, listener);
    };
  }

  #onElementPlay(element: HTMLMediaElement) {
    // Our own start lost the session before this event came: taking it back would silence the
    // newer player.
    if (this.#startingWish !== undefined && !this.isCurrent()) {
      element.pause();
    } else if (this.#isPlaying()) {
      // A play from the element's own controls takes the session too.
      if (!this.isCurrent()) this.claim();
      this.refresh();
    }
  }

  #bounds() {
    const duration = this.#element?.duration ?? 0;
    // The duration is NaN before the metadata and infinite for a live stream; both give an end of
    // 0.
    return this.#options.bounds?.() ?? { start: 0, end: Number.isFinite(duration) ? duration : 0 };
  }

  #isPlaying() {
    return this.#element !== null && !this.#element.paused && !this.#element.ended;
  }

  #seek(time: number) {
    if (this.#element) this.#element.currentTime = time;
    this.#options.onSeek?.();
    this.refresh();
  }

  #announce(playing: boolean) {
    this.#options.onPlaying?.(playing);
    this.refresh();
  }

  #fail(error: Error) {
    // Pausing raises the wish, so a start that rejects after an element error is not reported
    // again.
    this.pause();
    this.#lease?.release();
    this.#options.onError(error);
  }
}

export function createMediaElementPlayback(options: MediaElementPlaybackOptions) {
  return new MediaElementPlayback(options);
}
