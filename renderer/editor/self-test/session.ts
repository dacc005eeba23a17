/*
 * Holds the state of the self-test in one store and moves it through loading, reloading, switching
 * variation and disposal. `load` starts the audio context before it fetches the fixture; the
 * mounted editor then reports its clip through `editorMounted` and `clipChanged`. Disposal takes
 * two steps: `dispose` removes the fixture, and the cleanup of the departing editor closes the
 * audio context. Asynchronous steps read the state again after waiting, since it may have changed
 * meanwhile.
 */
import {
  EDITOR_SPIKE_SOURCE_FRAME_COUNT,
  type EditorSpikeReport,
} from "../../../shared/editor-spike";
import { errorMessage } from "../../../shared/errors";
import {
  closeEditorAudioContext,
  editorAudioContext,
} from "../../playback/engine/editor-audio-context";
import type { TimelineClip } from "../../playback/engine/timeline-engine";
import { Store } from "../../ui/store";
import { decodeFixture, type Fixture, fetchFixture } from "./fixture";

/**
 * In source frames, with an exclusive end.
 */
const FULL_TRIM = { startFrame: 0, endFrame: EDITOR_SPIKE_SOURCE_FRAME_COUNT };
/**
 * Applied whenever the current editor is about to be replaced or removed, so its readiness isn't
 * taken for that of the next one.
 */
const BETWEEN_EDITORS = { ready: false, interactionReady: false, playbackStarted: false };

const AT_FIRST = {
  fixture: null as Fixture | null,
  /** Stands for what the host would store. It never leaves the page. */
  persistedTrim: FULL_TRIM,
  reloadCount: 1,

  ...BETWEEN_EDITORS,
  loading: false,
  disposed: false,
  audioContextState: "none" as EditorSpikeReport["audioContextState"],
  activeEditorMounts: 0,
  editorMounts: 0,
  variationNumber: 1,
  originalDurationSamples: 0,
  trimmedStartSamples: 0,
  trimmedDurationSamples: 0,
  timelineStartSamples: 0,
  trimCommitRevision: 0,
  error: "",
};

export type EditorSpikeState = typeof AT_FIRST;

/** What the self-test page knows and does. A failure is never thrown: it becomes the `error`. */
export class EditorSpikeSession {
  readonly state = new Store<EditorSpikeState>(AT_FIRST);

  /**
   * An arrow field keeps its `this`, so it can be handed over bare as a rejection handler.
   */
  readonly fail = (error: unknown) => this.state.set({ error: errorMessage(error) });

  async load() {
    // A second call while loading, or with a fixture in place, does nothing.
    if (this.state.current.loading || this.state.current.fixture) return;
    this.state.set({ loading: true, disposed: false, error: "" });
    try {
      const context = editorAudioContext();
      await context.resume();
      // Browsers may hold audio back until a user gesture, so the state is checked after resuming.
      if (context.state !== "running") {
        throw new Error(`AudioContext did not start after the user gesture: ${context.state}`);
      }
      this.state.set({ audioContextState: "running" });
      this.state.set(untrimmed(await fetchFixture()));
    } catch (error) {
      // If closing fails too, its error is overwritten on the next line, and the first failure is
      // the one shown.
      await closeEditorAudioContext().catch(this.fail);
      this.state.set({ audioContextState: "closed", error: errorMessage(error) });
    }
    this.state.set({ loading: false });
  }

  /**
   * Fixture and persisted trim stay, so only the editor is new: the page's key goes from "1-1" to
   * "1-2".
   */
  reload() {
    this.state.set({ ...BETWEEN_EDITORS, reloadCount: this.state.current.reloadCount + 1 });
  }

  async switch() {
    const { fixture, loading, variationNumber } = this.state.current;
    if (!fixture || loading) return;
    this.state.set({ ...BETWEEN_EDITORS, loading: true, error: "" });
    try {
      // Buffer and geometry are new, while the peaks are carried over from the old fixture.
      const next = { ...fixture, ...(await decodeFixture(fixture.bytes)) };
      // `dispose` may have run during decoding. Storing the result then would bring the editor
      // back, so it is dropped.
      const wasDisposed = this.state.current.fixture === null;
      if (!wasDisposed)
        this.state.set({ ...untrimmed(next), variationNumber: variationNumber + 1 });
    } catch (error) {
      this.fail(error);
    }
    this.state.set({ loading: false });
  }

  /** The audio context is closed once the editor has gone. */
  dispose() {
    this.state.set({ ...BETWEEN_EDITORS, fixture: null, audioContextState: "closing" });
  }

  /** Answers the function that the editor calls when it goes. */
  editorMounted(clip: TimelineClip) {
    const { editorMounts, activeEditorMounts } = this.state.current;
    this.state.set({
      interactionReady: false,
      editorMounts: editorMounts + 1,
      activeEditorMounts: activeEditorMounts + 1,
    });
    // Reported as a finished change, so each mount also raises `trimCommitRevision` by one.
    this.clipChanged(clip, { dragging: false });
    return () => {
      // Read afresh, because other editors may have mounted since this one did.
      this.state.set({ activeEditorMounts: this.state.current.activeEditorMounts - 1 });
      // An editor that leaves for a reload or a switch keeps the context open for its successor.
      if (this.state.current.audioContextState !== "closing") return;
      closeEditorAudioContext().then(
        () => this.state.set({ audioContextState: "closed", disposed: true }),
        this.fail,
      );
    };
  }

  /** The preview of a gesture moves the clip, and leaves the persisted trim alone. */
  clipChanged(clip: TimelineClip, { dragging }: { dragging: boolean }) {
    const { fixture, trimCommitRevision } = this.state.current;
    // Without a fixture there is no geometry to convert the clip with, so a late call changes
    // nothing.
    if (!fixture) return;
    this.state.set({
      trimmedStartSamples: clip.offsetSamples,
      trimmedDurationSamples: clip.durationSamples,
      timelineStartSamples: clip.startSample,
      ...(!dragging && {
        persistedTrim: fixture.geometry.sourceTrimFromDecodedClip(clip),
        trimCommitRevision: trimCommitRevision + 1,
      }),
    });
  }
}

/**
 * Durations are in frames of the decoded buffer, whereas the persisted trim counts source frames;
 * the two differ when decoding resamples.
 */
function untrimmed(fixture: Fixture) {
  return {
    fixture,
    persistedTrim: FULL_TRIM,
    originalDurationSamples: fixture.audioBuffer.length,
    trimmedDurationSamples: fixture.audioBuffer.length,
    trimmedStartSamples: 0,
    timelineStartSamples: 0,
  };
}
