/*
 * Loads a take's audio and peaks side by side, decodes them and builds the geometry that relates
 * source frames to decoded ones. Each load has its own abort controller, which both cancels the
 * fetches and marks a late result as one to drop. A failure carries the function that starts the
 * same load again.
 */
import { startTransition, useEffect, useState } from "react";
import { errorMessage } from "../../../shared/errors";
import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import { peakStoreForVariation } from "../../../shared/peaks/audiowaveform";
import type { PeakStore } from "../../../shared/peaks/peak-store";
import type { VariationView } from "../../api/generated-audio-views";
import { reportRendererDiagnostic } from "../../api/renderer-diagnostics";
import { fetchVariationAudioBytes, fetchVariationPeaks } from "../../api/variation-assets";
import { decodeEditorAudio } from "../../playback/engine/editor-audio-context";
import { createTrimGeometry, type TrimGeometry } from "./trim-model";

export interface LoadedAudio {
  audioBuffer: AudioBuffer;
  waveformData: PeakStore;
  geometry: TrimGeometry;
}

type AudioState =
  | { status: "loading" }
  | { status: "failed"; message: string; retry(): void }
  | { status: "ready"; audio: LoadedAudio };

/**
 * One shared object, so that setting it again on the first load changes no state.
 */
const LOADING = { status: "loading" } as const;

/** A take's audio, decoded for the timeline, with its peaks. A new trim loads nothing again. */
export function useVariationAudio(
  projectKind: GeneratedAudioProjectKind,
  variation: VariationView,
) {
  // The effect depends on these plain values, not on the take object. A refresh with a new trim
  // leaves them equal, while a new job id loads the audio again.
  const { projectId, id: variationId, generationJobId: revision } = variation;
  const { sourceSampleRateHz, sourceChannelCount, sourceFrameCount } = variation;
  const [state, setState] = useState<AudioState>(LOADING);

  useEffect(() => {
    const source = { sourceSampleRateHz, sourceChannelCount, sourceFrameCount };
    // Kept outside `load` so that the cleanup aborts the latest request, even one begun by a
    // retry.
    let request: AbortController;

    async function load() {
      request = new AbortController();
      const { signal } = request;
      const address = [projectKind, projectId, variationId, revision, signal] as const;
      setState(LOADING);
      try {
        const [audioBuffer, waveformData] = await Promise.all([
          fetchVariationAudioBytes(...address).then((bytes) => decodeEditorAudio(bytes)),
          fetchVariationPeaks(...address).then((bytes) => peakStoreForVariation(bytes, source)),
        ]);
        const geometry = createTrimGeometry(source, audioBuffer);
        // Decoding takes no signal, so it can finish after the abort. Its result must not replace
        // the state of a newer load.
        if (signal.aborted) return;
        // The trim editor's first render is long, and only a transition is rendered with pauses.
        const audio = { audioBuffer, waveformData, geometry };
        startTransition(() => setState({ status: "ready", audio }));
      } catch (error) {
        if (signal.aborted) return;
        // One failed fetch leaves the other running, and this stops it. It must come after the
        // check above, which would otherwise swallow every failure.
        request.abort();
        const context = { projectKind, projectId, variationId, revision };
        reportRendererDiagnostic(
          "generated-audio-variation-editor audio load failed",
          error,
          context,
        );
        const message = `Couldn’t load the generated audio: ${errorMessage(error, "unknown error")}`;
        setState({ status: "failed", message, retry: load });
      }
    }

    void load();
    return () => request.abort();
  }, [
    projectKind,
    projectId,
    variationId,
    revision,
    sourceSampleRateHz,
    sourceChannelCount,
    sourceFrameCount,
  ]);

  return state;
}
