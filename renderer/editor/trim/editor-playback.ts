import { errorMessage } from "../../../shared/errors";
import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import {
  type NowPlayingLease,
  type NowPlayingSession,
  type NowPlayingSource,
  nowPlayingSession,
} from "../../playback/engine/now-playing";
import { Store } from "../../ui/store";
import { clipSeconds, type Timeline } from "../timeline/timeline";

export interface PlaybackSubject {
  title: string;
  kind?: GeneratedAudioProjectKind;
}

interface EditorPlaybackState {
  paused: boolean;
  /** A start is under way. */
  playPending: boolean;
  playbackError: string | null;
}

/** Plays one editor's clip, and holds the system's Now Playing entry and media keys for it. */
export class EditorPlayback {
  readonly #timeline: Timeline;
  readonly #subject: () => PlaybackSubject;
  readonly #session: NowPlayingSession;
  readonly state = new Store<EditorPlaybackState>({
    paused: false,
    playPending: false,
    playbackError: null,
  });
  #lease: NowPlayingLease | undefined;
  /** Rises with every start and stop, so that a start can tell that it was overtaken. */
  #intent = 0;

  constructor(timeline: Timeline, subject: () => PlaybackSubject, session = nowPlayingSession) {
    this.#timeline = timeline;
    this.#subject = subject;
    this.#session = session;
  }

  /** Keeps the system informed. The function that it answers silences, and gives the session up. */
  open() {
    let previousTime = 0;
    const stopListening = this.#timeline.state.subscribe(this.refresh);
    const stopFollowing = this.#timeline.followTime((time) => {
      // The system counts on by itself, and has to hear only of a loop that wraps.
      if (time < previousTime) this.refresh();
      previousTime = time;
    });
    return () => {
      stopListening();
      stopFollowing();
      this.stopAndReset(0);
      this.#lease?.release();
    };
  }

  readonly refresh = () => this.#lease?.refresh();

  /** Never fails: a start that does leaves its `playbackError`. */
  async #play(startSeconds: number) {
    if (this.state.current.playPending) return;
    const intent = ++this.#intent;
    this.state.set({ playPending: true, paused: false, playbackError: null });
    const lease = this.#session.activate(this, this.#source);
    this.#lease = lease;
    try {
      if (!(await lease.prepare()) || intent !== this.#intent) return;
      // From here on a stop reaches the timeline, which then never begins to sound.
      await this.#timeline.play(startSeconds);
    } catch (error) {
      if (intent !== this.#intent) return;
      this.#timeline.pause();
      lease.release();
      this.state.set({ playbackError: errorMessage(error, "Playback could not be started.") });
    } finally {
      if (intent === this.#intent) this.state.set({ playPending: false });
    }
  }

  /** From the playhead to the clip's end; from its start when the playhead is outside. */
  readonly resume = () => {
    const { start, end, time, playing } = this.#position();
    if (!playing) void this.#play(time >= start && time < end ? time : start);
  };

  readonly pause = () => {
    if (this.#timeline.state.current.isPlaying && !this.state.current.playPending)
      this.#interrupt();
  };

  readonly stopAndReset = (time: number) => {
    this.#intent++;
    this.#timeline.setCurrentTime(time);
    this.state.set({ playPending: false, paused: false, playbackError: null });
    this.refresh();
  };

  /** Sound that runs goes on from there. */
  readonly seek = (time: number) => {
    const { start, end } = this.#position();
    const { isPlaying, isLoopEnabled } = this.#timeline.state.current;
    const goesOn = isPlaying || this.state.current.playPending;
    const target = time >= end && isLoopEnabled ? start : time;
    this.stopAndReset(target);
    if (goesOn && target < end) this.resume();
  };

  /** A pause that also wins over a start that is under way. */
  readonly #interrupt = () => {
    this.#intent++;
    this.#timeline.pause();
    this.state.set({ playPending: false, paused: true });
    this.refresh();
  };

  /** In seconds on the timeline. */
  readonly #position = () => {
    const { start, end } = clipSeconds(this.#timeline.getClip());
    const { isPlaying, isLoopEnabled } = this.#timeline.state.current;
    const time = this.#timeline.getCurrentTime();
    return { start, end, time, playing: isPlaying && (isLoopEnabled || time < end) };
  };

  readonly #source: NowPlayingSource = {
    backend: "web-audio",
    metadata: () => this.#subject(),
    position: this.#position,
    play: this.resume,
    pause: this.#interrupt,
    stop: () => this.stopAndReset(this.#position().start),
    seek: this.seek,
    deactivate: this.#interrupt,
    onError: ({ message }) => this.state.set({ playbackError: message }),
  };
}
