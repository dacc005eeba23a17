/*
 * Holds the one state of the preview player and the rules by which it changes. Buttons and media
 * keys alter the wishes, the docked player follows them through its subscription, and its reports
 * come back under a session number that must still be current. Changes go through one private
 * setter, which also refreshes the system's media display when needed. Starting or resuming claims
 * that display, and without a current claim no playback is allowed to begin.
 */
import { clamp } from "../../../shared/clamp";
import { Store } from "../../ui/store";
import {
  type NowPlayingLease,
  type NowPlayingSession,
  type NowPlayingSource,
  nowPlayingSession,
} from "../engine/now-playing";
import { isSameTrack, type PreviewTrack, trimSeconds } from "../engine/preview-track";

export interface PersistentPreviewState {
  track: PreviewTrack | null;
  /** Rises with every start and every clearing; what an older session reports is ignored. */
  session: number;
  /** The user wants it playing. */
  active: boolean;
  /** Audio is being fetched, decoded or started. */
  pending: boolean;
  failed: boolean;
  error: string | null;
  /** Seconds on the source's time line. Changes with every frame while sound runs. */
  currentTime: number;
  /** The last seek request; its revision tells two requests for the same time apart. */
  seek: { time: number; revision: number } | null;
  volume: number;
  loop: boolean;
  queue: readonly PreviewTrack[];
  queueIndex: number;
  playlistId: string | null;
}

/**
 * The fields that a player may write; track, queue, volume and the other wishes stay with the
 * store.
 */
export type PlayerReport = Partial<
  Pick<PersistentPreviewState, "currentTime" | "pending" | "active" | "failed">
>;

interface AttachedPreviewPlayer {
  session: number;
  pause(): void;
  getCurrentTime(): number;
}

/**
 * With an index of -1 the next entry would be index 0 of an empty queue, so a lone track has no
 * neighbour on either side.
 */
const NO_PLAYLIST = { queue: [], queueIndex: -1, playlistId: null };
const AT_REST = { active: false, pending: false };
const STARTING = { active: true, pending: true, failed: false, error: null };
/**
 * Leaves out session, volume and loop, so closing keeps the user's volume and repeat.
 */
const EMPTY = {
  ...NO_PLAYLIST,
  ...AT_REST,
  track: null,
  failed: false,
  error: null,
  currentTime: 0,
  seek: null,
};

export const IDLE_PREVIEW_STATE: PersistentPreviewState = {
  ...EMPTY,
  session: 0,
  volume: 1,
  loop: false,
};

/**
 * What the bar at the bottom of the window plays. The store holds the wishes; the player that is
 * docked in the bar makes the sound and reports back.
 */
export class PersistentPreviewStore {
  readonly #nowPlaying: NowPlayingSession;
  readonly #state = new Store(IDLE_PREVIEW_STATE);
  #lease: NowPlayingLease | undefined;
  #player: AttachedPreviewPlayer | undefined;

  constructor(nowPlaying: NowPlayingSession) {
    this.#nowPlaying = nowPlaying;
  }

  readonly getSnapshot = () => this.#state.current;
  /**
   * Class fields are set up in order, so the state has to be declared above this one.
   */
  readonly subscribe = this.#state.subscribe;

  /** For what moves with every frame: tells the time at once, and then until the session ends. */
  followTime(session: number, show: (time: number) => void) {
    const tell = () => {
      // The listener may outlive its session, and then stays silent instead of showing another
      // track's time.
      if (session === this.#state.current.session) show(this.#state.current.currentTime);
    };
    tell();
    return this.subscribe(tell);
  }

  toggle(track: PreviewTrack) {
    // Another track starts a new session outside any playlist. After a failure the same track also
    // gets a new session but keeps its queue; otherwise it pauses or resumes, taking over the
    // given object with its possibly new title.
    const { track: current, failed, active } = this.#state.current;
    if (!isSameTrack(current, track)) this.#start(track, NO_PLAYLIST);
    else if (failed) this.#start(track);
    else if (active) this.#pause();
    else this.#resume({ track });
  }

  playPlaylist(playlistId: string, tracks: readonly PreviewTrack[], index = 0) {
    const track = tracks[index];
    // Repeat goes off because a repeating track would never hand over to the next. The list is
    // copied, so later changes to the caller's array do not reach the queue.
    if (track)
      this.#start(track, { playlistId, queue: [...tracks], queueIndex: index, loop: false });
  }

  moveQueue(delta: number) {
    const queueIndex = this.#state.current.queueIndex + delta;
    // Beyond either end this is undefined and nothing happens: from index 0, a delta of -1 looks
    // up entry -1.
    const track = this.#state.current.queue[queueIndex];
    if (track) this.#start(track, { queueIndex });
  }

  /** The docked player has reached the trim's end. */
  finish(session: number) {
    if (session !== this.#state.current.session) return;
    if (this.#hasQueued(1)) this.moveQueue(1);
    else this.#set(AT_REST);
  }

  updatePlaylist(playlistId: string, tracks: readonly PreviewTrack[]) {
    if (playlistId !== this.#state.current.playlistId) return;
    // A track that is gone gives -1, which finds no entry below, and the player closes.
    const queueIndex = tracks.findIndex((track) => isSameTrack(this.#state.current.track, track));
    const track = tracks[queueIndex];
    if (track) this.#set({ track, queue: [...tracks], queueIndex });
    else this.close();
  }

  /** The item is being deleted: none of its takes may play on, or wait in the queue. */
  dropItem(kind: PreviewTrack["projectKind"], itemId: string) {
    const { track, queue, playlistId } = this.#state.current;
    const stays = (one: PreviewTrack) => one.projectKind !== kind || one.projectId !== itemId;
    // If another item's track plays, only the queue shrinks and the index is found anew: dropping
    // entry 0 while entry 2 plays makes that entry 1.
    if (track && !stays(track)) this.close();
    else if (playlistId) this.updatePlaylist(playlistId, queue.filter(stays));
  }

  seek(requested: number) {
    const { track, seek } = this.#state.current;
    if (!track || !Number.isFinite(requested)) return;
    const { start, end } = trimSeconds(track);
    // With a trim of 2 to 6, a request for 9 becomes 6.
    const time = clamp(requested, start, end);
    this.#set({ currentTime: time, seek: { time, revision: (seek?.revision ?? 0) + 1 } });
  }

  setVolume(volume: number) {
    if (Number.isFinite(volume)) this.#set({ volume: clamp(volume, 0, 1) });
  }

  toggleLoop() {
    this.#set({ loop: !this.#state.current.loop });
  }

  close() {
    // Paused while its session is still current; what it reports after the session has risen is
    // dropped.
    this.#player?.pause();
    this.#lease?.release();
    this.#set({ ...EMPTY, session: this.#state.current.session + 1 });
  }

  /** Takes over a new title. */
  refreshTrack(track: PreviewTrack) {
    const { track: current, queue } = this.#state.current;
    if (!isSameTrack(current, track) || current?.title === track.title) return;
    this.#set({ track, queue: queue.map((entry) => (isSameTrack(entry, track) ? track : entry)) });
  }

  report(session: number, patch: PlayerReport) {
    // Closing raises the session without setting a track, so the number alone would not show that
    // there is nothing to report on.
    if (!this.#state.current.track || session !== this.#state.current.session) return;
    this.#set(patch);
    if (patch.failed) this.#lease?.release();
  }

  attachPlayer(session: number, pause: () => void, getCurrentTime: () => number) {
    const player = { session, pause, getCurrentTime };
    // A player that comes too late is not kept, yet still gets a detach function, which then does
    // nothing.
    if (session === this.#state.current.session) this.#player = player;
    return () => {
      // Compared by identity, so that an old card's late cleanup does not remove the player of the
      // next session.
      if (this.#player === player) this.#player = undefined;
    };
  }

  /** Answers whether the player of this session may start its sound now. */
  async preparePlayback(session: number) {
    const isWanted = () => session === this.#state.current.session && this.#state.current.active;
    if (!isWanted() || !this.#lease?.isCurrent()) return false;
    // Asked again after the wait, during which the user may have paused or chosen another track.
    return (await this.#lease.prepare()) && isWanted();
  }

  refreshPosition(session: number) {
    if (session === this.#state.current.session) this.#lease?.refresh();
  }

  #set(patch: Partial<PersistentPreviewState>) {
    const before = this.#state.current;
    this.#state.set(patch);
    const after = this.#state.current;
    // Time running forward is left to the lease's own timer.
    const fields = Object.keys(patch) as (keyof PersistentPreviewState)[];
    const isNews = fields.some(
      (field) => field !== "currentTime" && before[field] !== after[field],
    );
    // Time that jumps back, as from 5.9 to 2 when a loop wraps, is something the lease's timer
    // cannot foresee, so it is told.
    if (isNews || after.currentTime < before.currentTime) this.#lease?.refresh();
  }

  #start(track: PreviewTrack, extra?: Partial<PersistentPreviewState>) {
    this.#player?.pause();
    const session = this.#state.current.session + 1;
    const currentTime = trimSeconds(track).start;
    // The extra fields come last and win; without them the queue, playlist and repeat stay as they
    // were.
    this.#set({ ...STARTING, track, session, currentTime, seek: null, ...extra });
    this.#claim();
  }

  #resume(extra?: Partial<PersistentPreviewState>) {
    // Claimed before the state changes, because the docked player may react at once and
    // preparePlayback refuses it without a current lease.
    this.#claim();
    this.#set({ ...STARTING, ...extra });
  }

  #pause() {
    this.#player?.pause();
    this.#set(AT_REST);
  }

  #hasQueued(delta: number) {
    return this.#state.current.queue[this.#state.current.queueIndex + delta] !== undefined;
  }

  #claim() {
    // Answers a handler only where a neighbour exists. The getters below call it on each reading,
    // so the ends of the queue are judged by the state of that moment.
    const queueMove = (delta: number) =>
      this.#hasQueued(delta) ? () => this.moveQueue(delta) : undefined;
    const source: NowPlayingSource = {
      backend: "web-audio",
      metadata: () => ({
        title: this.#state.current.track?.title ?? "Generated audio",
        kind: this.#state.current.track?.projectKind,
      }),
      position: () => this.#position(),
      play: () => {
        // A play key pressed while playback is already wished for must not claim again or set it
        // back to pending.
        if (!this.#state.current.active) this.#resume();
      },
      pause: () => this.#pause(),
      stop: () => {
        this.#pause();
        this.seek(this.#position().start);
      },
      seek: (time) => this.seek(time),
      get previous() {
        return queueMove(-1);
      },
      get next() {
        return queueMove(1);
      },
      deactivate: () => this.#pause(),
      onError: (error) => this.#set({ ...AT_REST, failed: true, error: error.message }),
    };
    this.#lease = this.#nowPlaying.activate(this, source);
  }

  #position() {
    const { track, session, currentTime, active, pending, failed, loop } = this.#state.current;
    const { start, end } = track ? trimSeconds(track) : { start: 0, end: 0 };
    // The player's own clock counts only if it belongs to this session; until its player is
    // attached, the time in the state stands in.
    const time = this.#player?.session === session ? this.#player.getCurrentTime() : currentTime;
    // Still waiting is not playing, nor is standing at the end, unless repeat will carry it on.
    return { start, end, time, playing: active && !pending && !failed && (loop || time < end) };
  }
}

export function createPersistentPreviewStore({ nowPlaying = nowPlayingSession } = {}) {
  return new PersistentPreviewStore(nowPlaying);
}
