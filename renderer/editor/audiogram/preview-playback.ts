import { clamp } from "../../../shared/clamp";
import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import { notify } from "../../page-kit/notify";
import {
  createMediaElementPlayback,
  type MediaElementPlayback,
} from "../../playback/engine/media-element-playback";
import { Store } from "../../ui/store";

/** Plays a trim range, and tells on every frame how far it is. Only what moves subscribes. */
export class PreviewPlayback {
  readonly #startSeconds: number;
  readonly durationSeconds: number;
  readonly #state = new Store({ playing: false, fraction: 0 });
  readonly #kind: GeneratedAudioProjectKind;
  #title = "";
  #audio: { element: HTMLAudioElement; playback: MediaElementPlayback } | undefined;
  #frame = 0;

  constructor(startSeconds: number, durationSeconds: number, kind: GeneratedAudioProjectKind) {
    this.#startSeconds = startSeconds;
    this.durationSeconds = durationSeconds;
    this.#kind = kind;
  }

  readonly subscribe = this.#state.subscribe;
  readonly isPlaying = () => this.#state.current.playing;
  readonly getFraction = () => this.#state.current.fraction;

  /** The audio element's ref. */
  readonly attach = (element: HTMLAudioElement) => {
    const playback = createMediaElementPlayback({
      metadata: () => ({ title: this.#title || "Generated audio", kind: this.#kind }),
      bounds: () => ({ start: this.#startSeconds, end: this.#startSeconds + this.durationSeconds }),
      onPlaying: (playing) => {
        this.#state.set({ playing });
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
      this.#state.set({ playing: false });
      this.#follow();
    };
  };

  setTitle(title: string) {
    this.#title = title;
    this.#audio?.playback.refresh();
  }

  readonly toggle = () => {
    if (this.isPlaying()) return this.pause();
    if (this.getFraction() === 1) this.#rewind();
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
    const fraction = element?.ended ? 1 : clamp(playedSeconds / this.durationSeconds, 0, 1);
    this.#state.set({ fraction });
    if (!this.isPlaying()) return;
    if (fraction === 1) this.pause();
    else this.#frame = requestAnimationFrame(this.#follow);
  };
}
