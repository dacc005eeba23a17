/*
 * Runs a play as one attempt: fetch the file, load it, start it, and report the changes through
 * callbacks. Each attempt has its own abort controller, and after a wait the code checks that the
 * attempt still counts, so a stopped one reports nothing more. A successful load is remembered,
 * and later plays skip the fetch until `fail` is called.
 */
import { isAbortError } from "../../api/api-client";

export interface FetchThenPlayOptions<AudioFile = Blob> {
  fetchAudio(signal: AbortSignal): Promise<AudioFile>;
  loadAudio(file: AudioFile): Promise<void>;
  play(): Promise<void>;
  pause(): void;
  onPendingChange(pending: boolean): void;
  onActiveChange(active: boolean): void;
  onError(message: string | null): void;
  onPlayIntent?(): void;
  onPlaybackChange?(): void;
  onRelease?(): void;
}

/** Fetches and loads audio on the first play. Whatever was stopped never starts late. */
export class FetchThenPlay<AudioFile = Blob> {
  readonly #options: FetchThenPlayOptions<AudioFile>;
  /** The attempt that counts; none while stopped. */
  #attempt: AbortController | undefined;
  #loading: Promise<void> | undefined;
  #audioLoaded = false;
  #busy = false;
  #destroyed = false;

  constructor(options: FetchThenPlayOptions<AudioFile>) {
    this.#options = options;
  }

  get audioLoaded() {
    return this.#audioLoaded;
  }

  /** Never rejects: failures go to `onError`. */
  async play() {
    if (this.#destroyed || this.#busy) return;
    const options = this.#options;
    const attempt = new AbortController();
    const isCurrent = () => this.#attempt === attempt;
    this.#attempt = attempt;
    this.#busy = true;
    options.onPendingChange(true);
    options.onError(null);
    options.onPlayIntent?.();
    options.onActiveChange(true);
    try {
      await this.#ensureLoaded(attempt.signal);
      if (!isCurrent()) return;
      await options.play();
      // A stop came during the start, and its own pause was too early. If a newer attempt has
      // begun, a pause here would silence that one.
      if (!this.#attempt && !this.#destroyed) options.pause();
    } catch (error) {
      if (isCurrent()) this.#giveUp(error);
    } finally {
      // After a stop this state belongs to nobody or to a newer attempt, and `stop` has already
      // reported.
      if (isCurrent()) {
        this.#busy = false;
        options.onPendingChange(false);
        options.onPlaybackChange?.();
      }
    }
  }

  stop() {
    this.#attempt?.abort();
    this.#attempt = undefined;
    // Lets a new play begin at once, though the old one may still be waiting.
    this.#busy = false;
    this.#options.pause();
    this.#options.onPendingChange(false);
    this.#options.onActiveChange(false);
    this.#options.onPlaybackChange?.();
  }

  /** The loaded audio turned out to be no good: the next play fetches it again. */
  fail(error: unknown) {
    if (this.#destroyed) return;
    this.#audioLoaded = false;
    this.#giveUp(error);
  }

  /**
   * Ends it for good: later calls of `play` and `fail` do nothing.
   */
  destroy() {
    if (this.#destroyed) return;
    this.stop();
    this.#options.onRelease?.();
    this.#destroyed = true;
  }

  async #ensureLoaded(signal: AbortSignal) {
    // A load cannot be aborted, so one that a stopped attempt began may still be running.
    if (this.#loading) await this.#loading;
    // The load waited for may have done the work, or the attempt may have been stopped in the
    // meantime.
    if (this.#audioLoaded || signal.aborted) return;
    const file = await this.#options.fetchAudio(signal);
    if (signal.aborted) return;
    // Counts even when its attempt is stopped meanwhile, so the next play needs no fetch.
    this.#loading = this.#options.loadAudio(file).then(() => {
      this.#audioLoaded = true;
    });
    try {
      await this.#loading;
    } finally {
      this.#loading = undefined;
    }
  }

  #giveUp(error: unknown) {
    // Ends the attempt first, so the `finally` in `play` does not report a second time.
    this.stop();
    this.#options.onRelease?.();
    if (isAbortError(error)) return;
    this.#options.onError(
      (error instanceof Error && error.message) || "Failed to play generated audio.",
    );
  }
}

export function createFetchThenPlay<AudioFile>(options: FetchThenPlayOptions<AudioFile>) {
  return new FetchThenPlay(options);
}
