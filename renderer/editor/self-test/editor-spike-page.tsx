/*
 * Renders one self-test session and mirrors its state into data attributes on the root element.
 * Clicks call methods of the session, the session changes its store, and `useStore` renders the
 * page again. Counts from the probes arrive separately through `setSnapshot` and are merged with
 * the state into one flat report. The editor is keyed by variation number and reload count, so a
 * change of either one discards it and mounts a new one.
 */
import { useLayoutEffect, useState } from "react";
import {
  EDITOR_SPIKE_SOURCE_FRAME_COUNT,
  EDITOR_SPIKE_SOURCE_SAMPLE_RATE,
  EDITOR_SPIKE_TIMELINE_SAMPLES_PER_PIXEL,
  type EditorSpikeProbeSnapshot,
  type EditorSpikeReport,
  editorSpikeAttributeName,
} from "../../../shared/editor-spike";
import { Button } from "../../ui/button";
import { Notice } from "../../ui/notice";
import { useStore } from "../../ui/store";
import { EditorSpikeEditor } from "./editor-spike-editor";
import { installEditorSpikeProbes } from "./probes";
import { EditorSpikeSession, type EditorSpikeState } from "./session";

/** The trim editor on a fixture. The host drives it, and reads the attributes of its root. */
export function EditorSpikePage() {
  // The initializer form makes one session per mounted page; a plain argument would construct
  // another on each render.
  const [session] = useState(() => new EditorSpikeSession());
  const state = useStore(session.state);
  // Undefined until the probes are installed. They report once straight away, so the root gets its
  // attributes before the first paint.
  const [snapshot, setSnapshot] = useState<EditorSpikeProbeSnapshot>();
  // In place before anything can be clicked, and so before the first editor.
  useLayoutEffect(() => installEditorSpikeProbes(setSnapshot), []);

  const { fixture, loading, disposed, error } = state;
  return (
    <main
      data-editor-spike-root
      {...(snapshot && asAttributes(buildReport(state, snapshot)))}
      className="mx-auto flex w-full max-w-4xl flex-col gap-5 px-8 py-14"
    >
      <header>
        <p className="text-muted-foreground text-xs">Packaged integration gate</p>
        <h1 className="font-semibold text-2xl">Waveform editor smoke test</h1>
      </header>
      {!fixture && !disposed && (
        <Button
          data-editor-spike-action="load"
          disabled={loading}
          onClick={() => void session.load()}
          className="self-start"
        >
          {loading ? "Loading authenticated audio…" : "Load authenticated audio"}
        </Button>
      )}
      {error && <Notice>{error}</Notice>}
      {fixture && (
        <EditorSpikeEditor
          key={`${state.variationNumber}-${state.reloadCount}`}
          session={session}
          fixture={fixture}
        />
      )}
      {disposed && <p>Editor resources disposed.</p>}
    </main>
  );
}

/**
 * Flattens state and snapshot into plain values. `fixture` and `persistedTrim` are objects and are
 * taken out of the spread, with their useful fields added back one by one; `reloadCount` is
 * dropped.
 */
function buildReport(
  { fixture, persistedTrim, reloadCount, ...state }: EditorSpikeState,
  snapshot: EditorSpikeProbeSnapshot,
): EditorSpikeReport {
  // Without a fixture both are undefined, so the figures below fall back to 0 and the two presence
  // flags to false.
  const { audioBuffer, waveformData: peaks } = fixture ?? {};
  return {
    ...state,
    ...snapshot,
    sourceSampleRate: EDITOR_SPIKE_SOURCE_SAMPLE_RATE,
    sourceFrameCount: EDITOR_SPIKE_SOURCE_FRAME_COUNT,
    samplesPerPixel: EDITOR_SPIKE_TIMELINE_SAMPLES_PER_PIXEL,
    bufferPresent: audioBuffer !== undefined,
    sampleRate: audioBuffer?.sampleRate ?? 0,
    decodedFrameCount: audioBuffer?.length ?? 0,
    precomputedPeaks: peaks !== undefined,
    peakSampleRate: peaks?.sample_rate ?? 0,
    peakSourceFrameCount: peaks?.sourceFrameCount ?? 0,
    peakSamplesPerPixel: peaks?.scale ?? 0,
    peakChannels: peaks?.channels ?? 0,
    peakBits: peaks?.bits ?? 0,
    persistedTrimStartFrame: persistedTrim.startFrame,
    persistedTrimEndFrame: persistedTrim.endFrame,
  };
}

/**
 * Values are turned into text, so false reads as "false" and zero as "0" and neither attribute
 * goes missing.
 */
function asAttributes(report: EditorSpikeReport) {
  return Object.fromEntries(
    Object.entries(report).map(([name, value]) => [editorSpikeAttributeName(name), String(value)]),
  );
}
