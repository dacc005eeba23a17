/*
 * Connects one player at a time to the system's media session: title, state, position and media
 * keys. `activate` stores a new holder and returns a lease tied to that object; what an outdated
 * lease or key asks for is dropped because its holder no longer matches. Media keys run through
 * `#run`, which then refreshes the shown state, or lets go of the player on failure. A web audio
 * player also gets a silent element, started by `prepare`, which follows its playing and pausing.
 */
import { clamp } from "../../../shared/clamp";
import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import { isAbortError } from "../../api/api-client";
import artworkUrl from "./now-playing-artwork.png?no-inline";
import { createSilentCompanion, type SilentCompanion } from "./silent-companion";

export interface NowPlayingInfo {
  title: string;
  kind?: GeneratedAudioProjectKind;
}

/** How a player describes itself to the system's Now Playing entry and media keys. */
export interface NowPlayingSource {
  backend: "web-audio" | "media-element";
  metadata(): NowPlayingInfo;
  /** Seconds on the source's own time line; `start` and `end` bound the part that plays. */
  position(): { start: number; end: number; time: number; playing: boolean };
  /**
   * A promise returned from a media key is awaited, and its rejection takes the session from the
   * player.
   */
  play(): unknown;
  pause(): unknown;
  stop(): unknown;
  seek(time: number): unknown;
  /** Read again at every refresh, so these two may be getters. */
  readonly previous?: () => unknown;
  readonly next?: () => unknown;
  /** Another player has taken the session. */
  deactivate(): void;
  onError(error: Error): void;
}

/** Once another activation has followed, a lease does nothing. */
export interface NowPlayingLease {
  isCurrent(): boolean;
  /** Await this before an audio graph starts; false means that it must not. */
  prepare(): Promise<boolean>;
  refresh(): void;
  release(): void;
}

interface NowPlayingOptions {
  getSession?: () => SystemMediaSession | undefined;
  makeMetadata?: (init: MediaMetadataInit) => MediaMetadata;
  makeCompanion?: () => SilentCompanion;
}

export type SystemMediaSession = Pick<
  MediaSession,
  "metadata" | "playbackState" | "setActionHandler" | "setPositionState"
>;

function nowPlayingMetadata({ title, kind }: NowPlayingInfo) {
  return {
    title,
    artist: "Tolmira",
    album: kind ? ALBUMS[kind] : "Generated audio",
    artwork: [{ src: artworkUrl, sizes: "256x256", type: "image/png" }],
  };
}

const ALBUMS = { song: "Songs", sample: "Samples", "sound-fx": "Sound FX", tone: "Tones" };

/**
 * Release clears the keys by this list, so a key bound anywhere has to be in it.
 */
const MEDIA_SESSION_ACTIONS = [
  "play",
  "pause",
  "stop",
  "seekto",
  "seekbackward",
  "seekforward",
  "previoustrack",
  "nexttrack",
] as const;
const DEFAULT_SEEK_SECONDS = 10;
const REFRESH_INTERVAL_MS = 1000;

interface Holder {
  token: unknown;
  source: NowPlayingSource;
}

/** Lets one player at a time sound and own the media keys. The newest activation wins. */
export class NowPlayingSession {
  readonly #options: Required<NowPlayingOptions>;
  #holder: Holder | undefined;
  #companion: SilentCompanion | undefined;
  /**
   * True while the companion is meant to play; a pause with this set came from the system.
   */
  #companionWanted = false;
  #shownMetadata: string | undefined;
  #stopRefreshing: (() => void) | undefined;

  constructor(options: Required<NowPlayingOptions>) {
    this.#options = options;
  }

  activate(token: unknown, source: NowPlayingSource): NowPlayingLease {
    const previous = this.#holder;
    // A new object even for the same token, which is what ends the earlier lease.
    const holder = { token, source };
    // Stored before the previous player is deactivated, so a refresh caused by its pause is
    // already outdated.
    this.#holder = holder;
    this.#keepRefreshing(false);
    this.#restCompanion();
    // The player's own element sounds, so it needs no silent one.
    if (source.backend === "media-element") this.#disposeCompanion();
    if (previous && previous.token !== token) previous.source.deactivate();
    this.#bindTransport(holder);
    this.#refresh(holder);
    return {
      isCurrent: () => this.#holder === holder,
      prepare: () => this.#prepare(holder),
      refresh: () => this.#refresh(holder),
      release: () => this.#release(holder),
    };
  }

  dispose() {
    const holder = this.#holder;
    if (!holder) return;
    holder.source.deactivate();
    this.#release(holder);
  }

  #bindTransport(holder: Holder) {
    const { source } = holder;
    const seek = (target: (position: { start: number; time: number }) => number) => {
      const position = source.position();
      const time = target(position);
      if (Number.isFinite(time)) return source.seek(clamp(time, position.start, position.end));
    };
    this.#bind(holder, "play", () => source.play());
    this.#bind(holder, "pause", () => source.pause());
    this.#bind(holder, "stop", () => source.stop());
    // The system counts from the start of the part: 3 in a part that starts at 20 is 23. A press
    // without a time gives NaN and is dropped.
    this.#bind(holder, "seekto", ({ seekTime }) => seek(({ start }) => start + (seekTime ?? NaN)));
    this.#bind(holder, "seekbackward", ({ seekOffset }) =>
      seek(({ time }) => time - (seekOffset ?? DEFAULT_SEEK_SECONDS)),
    );
    this.#bind(holder, "seekforward", ({ seekOffset }) =>
      seek(({ time }) => time + (seekOffset ?? DEFAULT_SEEK_SECONDS)),
    );
  }

  #bind(
    holder: Holder,
    action: MediaSessionAction,
    operation?: (details: MediaSessionActionDetails) => unknown,
  ) {
    try {
      // A null handler removes the key. Others go through `#run`, which ignores a key whose holder
      // has gone.
      this.#options
        .getSession()
        ?.setActionHandler(
          action,
          operation ? (details) => void this.#run(holder, () => operation(details)) : null,
        );
    } catch (error) {
      const isUnsupported = error instanceof DOMException && error.name === "NotSupportedError";
      // Browsers that have never heard of an action refuse its name with a TypeError.
      if (!isUnsupported && !(error instanceof TypeError)) throw error;
    }
  }

  async #run(holder: Holder, operation: () => unknown) {
    if (this.#holder !== holder) return;
    try {
      await operation();
      this.#refresh(holder);
    } catch (error) {
      this.#fail(holder, error);
    }
  }

  #fail(holder: Holder, error?: unknown) {
    if (this.#holder !== holder) return;
    holder.source.deactivate();
    this.#release(holder);
    // Comes last, so an `onError` that activates a player again is not undone by the release.
    holder.source.onError(
      error instanceof Error ? error : new Error("Native playback could not start."),
    );
  }

  async #prepare(holder: Holder) {
    if (this.#holder !== holder) return false;
    // No silent element is needed where there is no media session or where the player has an
    // element of its own.
    if (!this.#options.getSession() || holder.source.backend === "media-element") return true;
    this.#companion ??= this.#startCompanion();
    this.#companionWanted = true;
    try {
      await this.#companion.element.play();
    } catch (error) {
      // An abort means that a refresh paused the element while it was starting: no failure.
      if (this.#holder === holder && !isAbortError(error)) throw error;
    }
    // The session may have changed hands during the wait; then even a failed start ends in false.
    return this.#holder === holder;
  }

  #refresh(holder: Holder) {
    const session = this.#options.getSession();
    if (this.#holder !== holder || !session) return;
    const { source } = holder;
    this.#showMetadata(session, source.metadata());

    const { start, end, time, playing } = source.position();
    // From 20 to 50 at 25 gives a duration of 30 and a position of 5. The system refuses a
    // position beyond the duration, so it is clamped, and without a usable length the state is
    // cleared.
    const duration = end - start;
    session.playbackState = playing ? "playing" : "paused";
    session.setPositionState(
      Number.isFinite(duration) && duration > 0 && Number.isFinite(time)
        ? { duration, playbackRate: 1, position: clamp(time - start, 0, duration) }
        : undefined,
    );

    // Keeps the companion in step, but does not make one: that is left to `prepare`. The flag
    // stops the refresh of every second from asking again while the companion is starting.
    if (!playing) this.#restCompanion();
    else if (this.#companion?.element.paused && !this.#companionWanted) {
      this.#prepare(holder).catch((error) => this.#fail(holder, error));
    }
    this.#keepRefreshing(playing);
    // Bound anew since they may come and go; an absent one removes its key. They are called
    // without their object, so they must not rely on `this`.
    this.#bind(holder, "previoustrack", source.previous);
    this.#bind(holder, "nexttrack", source.next);
  }

  /** Setting the same metadata again would make the system load the artwork again. */
  #showMetadata(session: SystemMediaSession, info: NowPlayingInfo) {
    const metadata = nowPlayingMetadata(info);
    const text = JSON.stringify(metadata);
    if (text === this.#shownMetadata) return;
    session.metadata = this.#options.makeMetadata(metadata);
    this.#shownMetadata = text;
  }

  #release(holder: Holder) {
    if (this.#holder !== holder) return;
    this.#holder = undefined;
    this.#keepRefreshing(false);
    this.#disposeCompanion();
    // Otherwise a next player with the same metadata would be shown with none.
    this.#shownMetadata = undefined;
    const session = this.#options.getSession();
    if (!session) return;
    session.metadata = null;
    session.playbackState = "none";
    session.setPositionState();
    for (const action of MEDIA_SESSION_ACTIONS) this.#bind(holder, action);
  }

  /**
   * Asking again while the timer runs changes nothing, so refreshes do not pile up timers. Once a
   * refresh finds the player paused the timer ends, and a later start needs a refresh to begin it
   * again.
   */
  #keepRefreshing(wanted: boolean) {
    if (!wanted) {
      this.#stopRefreshing?.();
      this.#stopRefreshing = undefined;
    } else if (!this.#stopRefreshing) {
      const refresh = () => this.#holder && this.#refresh(this.#holder);
      const timer = setInterval(refresh, REFRESH_INTERVAL_MS);
      window.addEventListener("focus", refresh);
      document.addEventListener("visibilitychange", refresh);
      this.#stopRefreshing = () => {
        clearInterval(timer);
        window.removeEventListener("focus", refresh);
        document.removeEventListener("visibilitychange", refresh);
      };
    }
  }

  #startCompanion() {
    const companion = this.#options.makeCompanion();
    // The system can pause the element behind our back, for one when headphones are unplugged.
    companion.element.onpause = () => {
      const holder = this.#holder;
      // An event from a companion already disposed of or replaced does not count.
      if (!holder || this.#companion !== companion) return;
      // The event comes after the pause: by then we may have rested the companion ourselves or
      // started it again.
      if (!this.#companionWanted || !companion.element.paused) return;
      // Lets the refresh after the pause start it again if the player still plays.
      this.#companionWanted = false;
      void this.#run(holder, () => holder.source.pause());
    };
    companion.element.onerror = () => {
      if (this.#holder && this.#companion === companion) this.#fail(this.#holder);
    };
    return companion;
  }

  #restCompanion() {
    // Comes before the pause, so `onpause` knows it for our own.
    this.#companionWanted = false;
    this.#companion?.element.pause();
  }

  #disposeCompanion() {
    this.#companionWanted = false;
    this.#companion?.dispose();
    this.#companion = undefined;
  }
}

/**
 * The defaults look up the browser's objects when called, so making a session needs neither a
 * media session nor a silent element yet.
 */
export function createNowPlayingSession({
  getSession = () => globalThis.navigator?.mediaSession,
  makeMetadata = (init) => new MediaMetadata(init),
  makeCompanion = createSilentCompanion,
}: NowPlayingOptions = {}) {
  return new NowPlayingSession({ getSession, makeMetadata, makeCompanion });
}

/** The one session of this page. */
export const nowPlayingSession = createNowPlayingSession();
