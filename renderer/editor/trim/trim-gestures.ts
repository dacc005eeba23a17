/*
 * Turns pointer and keyboard events on the trim handles into clip changes. A press becomes a drag
 * once it has moved far enough, while Space or Enter on a handle starts a keyboard gesture. Both
 * share one active gesture, whose steps are worked out from the clip as it was at the beginning
 * and handed on as previews. Both also end in the same place, which sets the clip on the timeline
 * and reports it, whether committed or cancelled. A press that never became a drag is a seek
 * instead.
 */
import type { TimelineClip } from "../../playback/engine/timeline-engine";
import type { Timeline } from "../timeline/timeline";
import type { ClipEdge } from "../timeline/timeline-view";
import {
  applyClipTrimDelta,
  edgeSample,
  keyboardTrimStepSamples,
  MINIMUM_TRIM_CLIP_SECONDS,
  normalizeClipStart,
  samplesPerBeat,
  snapTrimDeltaToBeat,
} from "./trim-model";

/** What the gestures work with. It is asked for anew at every step. */
export interface TrimSurroundings {
  tempoBpm: number | null;
  onPreview(clip: TimelineClip): void;
  onCommit(clip: TimelineClip): void;
  /** The edge that is held from now on, if any. */
  onGrab(edge: ClipEdge | null): void;
  announce(text: string): void;
  stopPlayback(): void;
  /** A handle was clicked, not dragged. */
  seek(time: number): void;
}

interface ActiveTrim {
  edge: ClipEdge;
  input: "pointer" | "keyboard";
  handle: HTMLElement;
  /** Every step starts from it, so that no rounding adds up. */
  originalClip: TimelineClip;
  /**
   * The distance from the original edge after the limits were applied, in samples. Keyboard steps
   * add to it; pointer moves replace it.
   */
  latestDeltaSamples: number;
}

/** Less than this is a click, which must not snap an edge that is off the beat. */
const DRAG_THRESHOLD_PX = 3;

const EDGE_NAMES = { left: "Start", right: "End" };

/** One trim gesture at a time, by pointer or keyboard: previewed as it goes, and ended as one change. */
export class TrimGestures {
  readonly #timeline: Timeline;
  readonly #surroundings: () => TrimSurroundings;
  #active: ActiveTrim | undefined;
  /** A pointer that is down on a handle, dragging or not yet. */
  #press: { pointerId: number; edge: ClipEdge; handle: HTMLElement; x: number } | undefined;

  constructor(timeline: Timeline, surroundings: () => TrimSurroundings) {
    this.#timeline = timeline;
    this.#surroundings = surroundings;
  }

  /** Serves the handles inside `layer`, until the function that it answers is called. */
  watch(layer: HTMLElement) {
    // One signal removes all the listeners together.
    const watching = new AbortController();
    // On the document and before everyone else: what happens elsewhere ends a gesture too.
    const first = { capture: true, signal: watching.signal };
    document.addEventListener("keydown", (event) => this.#onKey(event, layer), first);
    document.addEventListener("pointerdown", (event) => this.#onPress(event, layer), first);
    document.addEventListener("pointermove", (event) => this.#onMove(event), first);
    document.addEventListener("pointerup", (event) => this.#onRelease(event), first);
    document.addEventListener("pointercancel", () => this.#cancelDrag(), first);
    document.addEventListener(
      "focusin",
      ({ target }) => target === this.#active?.handle || this.#finish("keyboard", "cancelled"),
      first,
    );
    // Registered without capture, unlike the others: a capturing listener on the window would also
    // receive the blur of elements inside the page and end the gesture on those.
    window.addEventListener("blur", () => this.#finish("keyboard", "cancelled"), {
      signal: watching.signal,
    });
    return () => {
      watching.abort();
      // Detaching drops a gesture without setting or committing a clip. The edge is still
      // released, so whoever tracks the grab does not stay in it.
      this.#press = undefined;
      this.#active = undefined;
      this.#surroundings().onGrab(null);
    };
  }

  #onKey(event: KeyboardEvent, layer: HTMLElement) {
    const active = this.#active;
    // Tested before the modifier keys are filtered out, so Escape also cancels a drag while Alt is
    // held to avoid snapping.
    if (active?.input === "pointer" && event.key === "Escape") {
      swallow(event);
      return this.#cancelDrag();
    }
    // Shift is missing here on purpose of the code below, where it selects the larger arrow step.
    if (event.altKey || event.ctrlKey || event.metaKey) return;
    const { key, repeat } = event;
    const isActivation = key === " " || key === "Enter";

    if (active?.input !== "keyboard") {
      // A held-down key cannot start a gesture, nor can any key while a pointer is down on a
      // handle. Keys that find no grip pass on untouched.
      const grip = isActivation && !repeat && !this.#press && gripAt(event, layer);
      if (!grip) return;
      this.#begin(grip, "keyboard");
      swallow(event);
      return this.#surroundings().announce(
        `${EDGE_NAMES[grip.edge]} trim active. Use left and right arrow keys to adjust, Space or Enter to commit, or Escape to cancel.`,
      );
    }

    const onHandle = event.target === active.handle && document.activeElement === active.handle;
    if (!onHandle || key === "Tab") {
      // Tab on the handle commits, and a key pressed elsewhere cancels. The event is not
      // swallowed, so the key still has its usual effect.
      this.#finish("keyboard", onHandle && !repeat ? "committed" : "cancelled");
    } else if (key === "Escape") {
      swallow(event);
      this.#finish("keyboard", "cancelled");
    } else if (isActivation) {
      swallow(event);
      // Without the repeat check, holding the Space that began the gesture would commit it at
      // once.
      if (!repeat) this.#finish("keyboard", "committed");
    } else if (key === "ArrowLeft" || key === "ArrowRight") {
      swallow(event);
      const step = keyboardTrimStepSamples(this.#timeline.sampleRate, event.shiftKey);
      this.#step(active, key === "ArrowLeft" ? -step : step);
    }
  }

  #step(active: ActiveTrim, stepSamples: number) {
    // Steps add to what was applied, not to what was asked for. At 48,000 Hz a step is 480
    // samples; if only 200 are left before the limit, the delta becomes 200, and one step back
    // gives -280.
    const clip = this.#preview(active, active.latestDeltaSamples + stepSamples);
    const seconds = edgeSample(clip, active.edge) / this.#timeline.sampleRate;
    this.#timeline.reveal(seconds);
    const name = EDGE_NAMES[active.edge].toLowerCase();
    this.#surroundings().announce(`Trim ${name} ${seconds.toFixed(2)} seconds.`);
  }

  #onPress(event: PointerEvent, layer: HTMLElement) {
    // A press anywhere cancels a keyboard gesture. Inside the layer it is also swallowed, so the
    // same press does not go on to act on what lies beneath.
    if (this.#active?.input === "keyboard") {
      if (layer.contains(event.target as Node)) swallow(event);
      return this.#finish("keyboard", "cancelled");
    }
    const grip = event.button === 0 && !this.#active && gripAt(event, layer);
    if (!grip) return;
    // Capture keeps the pointer's events coming when it leaves the handle.
    grip.handle.setPointerCapture(event.pointerId);
    this.#press = { ...grip, pointerId: event.pointerId, x: this.#xOf(event) };
  }

  #onMove(event: PointerEvent) {
    const press = this.#press;
    if (press?.pointerId !== event.pointerId) return;
    const movedPx = this.#xOf(event) - press.x;
    // Once begun, the gesture stays active, so moving back to within the threshold still previews
    // and can return the edge to its origin.
    if (Math.abs(movedPx) >= DRAG_THRESHOLD_PX) this.#begin(press, "pointer");
    const active = this.#active;
    if (!active) return;

    // A move of 10 px at 100 samples per pixel is 1000 samples. Alt is looked at on each move, so
    // snapping can be turned on and off during one drag.
    const delta = Math.round(movedPx * this.#timeline.state.current.samplesPerPixel);
    const { tempoBpm } = this.#surroundings();
    const beat = event.altKey ? null : samplesPerBeat(tempoBpm, this.#timeline.sampleRate);
    this.#preview(active, snapTrimDeltaToBeat(active.originalClip, active.edge, delta, beat));
  }

  #onRelease(event: PointerEvent) {
    const press = this.#press;
    if (press?.pointerId !== event.pointerId) return;
    this.#press = undefined;
    if (this.#active) return this.#finish("pointer", "committed");
    press.handle.blur();
    // Seeks to where the pointer went down, not to where it came up.
    this.#surroundings().seek(this.#timeline.timeAt(press.x));
  }

  #cancelDrag() {
    // With the press forgotten, the release that follows Escape neither commits nor seeks.
    this.#press = undefined;
    this.#finish("pointer", "cancelled");
  }

  /** On the timeline, not on the screen: it may be scrolled under a drag. */
  #xOf({ clientX }: PointerEvent) {
    // With the view's left edge at 100, a pointer at 300 and a scroll of 500, the result is 700.
    const view = this.#timeline.scrollContainer;
    return view ? clientX - view.getBoundingClientRect().left + view.scrollLeft : clientX;
  }

  #begin({ edge, handle }: Pick<ActiveTrim, "edge" | "handle">, input: ActiveTrim["input"]) {
    // Each move past the threshold calls this again, and a second run would replace the original
    // clip with a half-trimmed one.
    if (this.#active) return;
    const { onGrab, stopPlayback } = this.#surroundings();
    const originalClip = normalizeClipStart(this.#timeline.getClip());
    this.#active = { edge, input, handle, originalClip, latestDeltaSamples: 0 };
    stopPlayback();
    onGrab(edge);
  }

  #preview(active: ActiveTrim, deltaSamples: number) {
    const clip = this.#movedClip(active, deltaSamples);
    // What the edge has really done: pushing against a limit builds up nothing to undo.
    const moved = edgeSample(clip, active.edge) - edgeSample(active.originalClip, active.edge);
    if (moved !== active.latestDeltaSamples) {
      active.latestDeltaSamples = moved;
      this.#surroundings().onPreview(clip);
    }
    return clip;
  }

  #movedClip({ originalClip, edge }: ActiveTrim, deltaSamples: number) {
    const minimum = this.#timeline.sampleRate * MINIMUM_TRIM_CLIP_SECONDS;
    return applyClipTrimDelta(originalClip, edge, deltaSamples, minimum);
  }

  #finish(input: ActiveTrim["input"], outcome: "committed" | "cancelled") {
    const active = this.#active;
    // Listeners call this without knowing what is going on. With no gesture, or one of the other
    // input, nothing happens.
    if (active?.input !== input) return;
    const { onGrab, onCommit, announce, stopPlayback } = this.#surroundings();
    // Built afresh from the original clip. Cancelling uses a delta of 0, which restores the edges
    // the gesture started from.
    const clip = this.#movedClip(active, outcome === "committed" ? active.latestDeltaSamples : 0);
    // Cleared before the callbacks, so that one leading back here finds no gesture to end twice.
    this.#active = undefined;
    if (input === "pointer") active.handle.blur();
    onGrab(null);
    stopPlayback();
    this.#timeline.setClip(clip);
    onCommit(clip);
    if (input === "keyboard") announce(`${EDGE_NAMES[active.edge]} trim ${outcome}.`);
  }
}

/** The handle of this layer that an event is aimed at. */
function gripAt({ target }: Event, layer: HTMLElement) {
  // A press on a child of the handle counts too, and handles belonging to another layer are
  // refused.
  const handle = target instanceof Element && target.closest<HTMLElement>("[data-boundary-edge]");
  if (!handle || !layer.contains(handle)) return undefined;
  return { handle, edge: handle.dataset.boundaryEdge as ClipEdge };
}

function swallow(event: Event) {
  // Called while the event is captured at the document, this keeps it from reaching the handle or
  // its listeners, and prevents the browser's default such as scrolling on an arrow key.
  event.preventDefault();
  event.stopPropagation();
}
