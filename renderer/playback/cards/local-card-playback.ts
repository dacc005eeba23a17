/*
 * Plays one track's trimmed part through a single audio element. Play and stop requests go to a
 * fetch-then-play controller, which calls back to claim the now-playing lease, fetch and load the
 * file, start it or pause it. The element, a pending seek and the restart flag together decide
 * where sound begins. After each start, pause, seek or update, a follow loop shows the time and
 * ends playback at the trim's end. The owner must call destroy, which also lets go of the element.
 */
import {
  createFetchThenPlay,
  type FetchThenPlay,
  type FetchThenPlayOptions,
} from "../engine/fetch-then-play";
import { type NowPlayingLease, nowPlayingSession } from "../engine/now-playing";
import type { PreviewTrack } from "../engine/preview-track";
import { unloadAudioElement } from "../engine/silent-companion";
import { clampToView, playbackStartInView, type TrimBounds } from "../engine/trim-view";
import { fetchTrackAudio } from "./track-assets";

interface Subject {
  track: PreviewTrack;
  bounds: TrimBounds;
  showTime(time: number): void;
}

type Listeners = Pick<FetchThenPlayOptions, "onActiveChange" | "onPendingChange" | "onError">;

/** The sound of a card that plays by itself, through an audio element made on its first play. */
export class LocalCardPlayback {
  readonly #controller: FetchThenPlay;
  #subject: Subject;
  #audio: HTMLAudioElement | undefined;
  #lease: NowPlayingLease | undefined;
  /** A seek from before there was audio. */
  #pendingSeek: number | undefined;
  /** The last play ran to the trim's end, so the next one starts over. */
  #restart = false;
  #active = false;
  #frame = 0;
  #endTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(subject: Subject, { onActiveChange, ...listeners }: Listeners) {
    this.#subject = subject;
    this.#controller = createFetchThenPlay({
      ...listeners,
      onActiveChange: (active) => {
        // Repeated reports of the same state stop here, so the listener hears changes only.
        if (active === this.#active) return;
        this.#active = active;
        onActiveChange(active);
      },
      onPlayIntent: () => this.#claim(),
      onPlaybackChange: () => this.#lease?.refresh(),
      onRelease: () => this.#lease?.release(),
      fetchAudio: (signal) => fetchTrackAudio(this.#subject.track, signal),
      loadAudio: async (file) => this.#load(file),
      play: () => this.#start(),
      pause: () => {
        // Pausing comes first: #follow then finds a paused element, shows the time once and
        // schedules nothing more.
        this.#audio?.pause();
        this.#follow();
      },
    });
  }

  /** Takes over a new title or trim. */
  update(subject: Subject) {
    // The new bounds must be in place before #follow runs. If sound is at 5 s and the end moves to
    // 4 s, no time remains and playback finishes at once.
    this.#subject = subject;
    this.#follow();
    this.#lease?.refresh();
  }

  play() {
    return this.#controller.play();
  }

  stop() {
    this.#controller.stop();
  }

  seek(time: number) {
    // A seek after the trim's end must win over starting over, so the flag is dropped.
    this.#restart = false;
    if (this.#audio && this.#controller.audioLoaded) {
      // getCurrentTime prefers a pending seek to the element's time, so an old one left here would
      // hide the new position.
      this.#pendingSeek = undefined;
      this.#audio.currentTime = time;
    } else {
      this.#pendingSeek = time;
    }
    this.#follow();
    this.#lease?.refresh();
  }

  getCurrentTime() {
    return clampToView(this.#subject.bounds, this.#pendingSeek ?? this.#audio?.currentTime ?? 0);
  }

  destroy() {
    this.#controller.destroy();
    this.#unload();
  }

  #claim() {
    // Metadata and position are functions, so a later title or trim is read from the current
    // subject without claiming again.
    this.#lease = nowPlayingSession.activate(this, {
      backend: "media-element",
      metadata: () => ({ title: this.#subject.track.title, kind: this.#subject.track.projectKind }),
      position: () => ({
        start: this.#subject.bounds.startSeconds,
        end: this.#subject.bounds.endSeconds,
        time: this.getCurrentTime(),
        playing: this.#audio?.paused === false,
      }),
      play: () => this.play(),
      pause: () => this.stop(),
      stop: () => {
        this.stop();
        // Unlike pause, which keeps the place, a stop also goes back to the trim's start.
        this.seek(this.#subject.bounds.startSeconds);
      },
      seek: (time) => this.seek(time),
      deactivate: () => this.stop(),
      onError: (error) => this.#controller.fail(error),
    });
  }

  #load(file: Blob) {
    // The previous element loses its handlers before it is replaced, so it can no longer stop or
    // fail this playback.
    this.#unload();
    const audio = new Audio(URL.createObjectURL(file));
    audio.onended = () => this.#finish();
    audio.onerror = () => this.#controller.fail(new Error("Generated audio could not be played."));
    // The system can pause the element behind our back, for one when headphones are unplugged.
    audio.onpause = () => {
      // A pause event is delivered late, so the element may already be playing again. A natural
      // end also fires one, and that case belongs to onended.
      if (audio.paused && !audio.ended && this.#active) this.stop();
    };
    this.#audio = audio;
  }

  #unload() {
    const audio = this.#audio;
    if (!audio) return;
    // Handlers go first, because unloading an element can itself raise events that would look like
    // a failure or a pause.
    audio.onended = audio.onerror = audio.onpause = null;
    unloadAudioElement(audio, audio.src);
    this.#audio = undefined;
  }

  async #start() {
    const audio = this.#audio;
    if (!audio) return;
    const { bounds } = this.#subject;
    // The position is read before the pending seek and the restart flag are cleared, or both would
    // be lost. In a trim from 2 to 6 s, a pending 5.75 starts there, and a set restart flag starts
    // at 2.
    audio.currentTime = playbackStartInView(bounds, this.getCurrentTime(), this.#restart);
    this.#pendingSeek = undefined;
    this.#restart = false;
    await audio.play();
    this.#follow();
  }

  /** Shows the time, and while sound runs comes back with the next frame. */
  #follow() {
    // Seeks and updates also call this, so the old frame and timer are cancelled to keep a single
    // loop running.
    cancelAnimationFrame(this.#frame);
    clearTimeout(this.#endTimer);
    const time = this.getCurrentTime();
    this.#subject.showTime(time);
    // This also returns when there is no element yet, since undefined is not false.
    if (this.#audio?.paused !== false) return;
    // At 5.75 s with the end at 6, the timer below is set to 250 ms.
    const remainingSeconds = this.#subject.bounds.endSeconds - time;
    if (remainingSeconds <= 0) return this.#finish();
    this.#frame = requestAnimationFrame(() => this.#follow());
    // A hidden window gets no frames, and the element would play on past the trim.
    this.#endTimer = setTimeout(() => this.#follow(), remainingSeconds * 1000);
  }

  #finish() {
    this.#restart = true;
    this.stop();
  }
}
