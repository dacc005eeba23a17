import { clamp } from "../../../shared/clamp";
import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import { notify } from "../../page-kit/notify";
import {
  createMediaElementPlayback,
  type MediaElementPlayback,
} from "../../playback/engine/media-element-playback";

/** Plays a trim range, and tells on every frame how far it is. Only what moves subscribes. */
export class PreviewPlayback {
  readonly #startSeconds: number;
  readonly durationSeconds: number;
  readonly #listeners = new Set<() => void>();
  readonly #kind: GeneratedAudioProjectKind;
  #title = "";
  #audio: { element: HTMLAudioElement; playback: MediaElementPlayback } | undefined;
  #playing = false;
  #fraction = 0;
  #frame = 0;

  constructor(startSeconds: number, durationSeconds: number, kind: GeneratedAudioProjectKind) {
    this.#startSeconds = startSeconds;
    this.durationSeconds = durationSeconds;
    this.#kind = kind;
  }

  readonly isPlaying = () => this.#playing;
  readonly getFraction = () => this.#fraction;

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };

  /** The audio element's ref. */
  readonly attach = (element: HTMLAudioElement) => {
    const playback = createMediaElementPlayback({
      metadata: () => ({ title: this.#title || "Generated audio", kind: this.#kind }),
      bounds: () => ({ start: this.#startSeconds, end: this.#startSeconds + this.durationSeconds }),
      onPlaying: (playing) => {
        this.#playing = playing;
        this.#follow();
      },
      onSeek: this.#follow,
      onError: () => notify.error("Couldn’t play this audiogram preview."),
    });
    playback.attach(element);
    element.addEventListener("loadedmetadata", this.#rewind);
    this.#audio = { element, playback };
    return () => {
      element.removeEventListener("loadedmetadata", this.#rewind);
      playback.destroy();
      this.#audio = undefined;
      this.#playing = false;
      this.#follow();
    };
  };

  setTitle(title: string) {
    this.#title = title;
    this.#audio?.playback.refresh();
  }

  readonly toggle = () => {
    if (this.#playing) return this.pause();
    if (this.#fraction === 1) this.#rewind();
    void this.#audio?.playback.play();
  };

  pause() {
    this.#audio?.playback.pause();
  }

  readonly #rewind = () => {
    if (this.#audio) this.#audio.element.currentTime = this.#startSeconds;
    this.#follow();
  };

  readonly #follow = () => {
    cancelAnimationFrame(this.#frame);
    const element = this.#audio?.element;
    const playedSeconds = element ? element.currentTime - this.#startSeconds : 0;
    // The element's clock is rounded, and can end a hair short of the last frame.
    this.#fraction = element?.ended ? 1 : clamp(playedSeconds / this.durationSeconds, 0, 1);
    if (this.#playing && this.#fraction === 1) return this.pause();
    if (this.#playing) this.#frame = requestAnimationFrame(this.#follow);
    for (const listener of this.#listeners) listener();
  };
}
