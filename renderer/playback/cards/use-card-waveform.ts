/*
 * Turns a track into a drawn waveform and a function that moves its progress. Trim bounds are
 * computed from the metadata first. Once they are valid and the element is on screen, or the card
 * is docked, the peaks are loaded and a view is created inside the element. Layout effects then
 * feed that view amplitudes and colours. Leaving the screen takes the element away from the
 * loading hook, which aborts its request and destroys the view.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useMemo, useState } from "react";
import { errorMessage } from "../../../shared/errors";
import type { PeakStore } from "../../../shared/peaks/peak-store";
import { NoAnswerError } from "../../api/api-client";
import { isHostAwayError } from "../../api/variation-assets";
import { useAppThemeId, useIsDarkTheme } from "../../theme/theme-context";
import type { PreviewTrack } from "../engine/preview-track";
import {
  clampToView,
  fractionOfViewAtTime,
  generatedAudioTrimBounds,
  normalizedPeakAmplitudes,
  type TrimBounds,
} from "../engine/trim-view";
import { formatPlaybackTime } from "./playback-time";
import { loadTrackPeaks } from "./track-assets";
import { applyWaveformTheme } from "./waveform-colors";
import { WaveformView } from "./waveform-view";

export type CardWaveform = ReturnType<typeof useCardWaveform>;

/**
 * Draws a track's trimmed part into the element given to `attach`, for as long as that is on
 * screen. A card whose audio changes must be mounted anew; its title and trim may change freely.
 */
export function useCardWaveform(track: PreviewTrack, { docked = false } = {}) {
  // The element is kept in state and not in a ref, so that attaching it renders again and starts
  // the effects that need it.
  const [element, attach] = useState<HTMLElement | null>(null);
  // A docked card counts as visible from the first render, and passing null keeps it from being
  // observed.
  const visible = useIsOnScreen(docked ? null : element) || docked;
  const { bounds, trimError } = useTrimBounds(track);
  const wanted = visible && bounds !== null;
  // Passing null is what unloads: the cleanup in useDrawing runs as soon as the card is no longer
  // wanted.
  const { drawing, loadError } = useDrawing(track, wanted ? element : null, docked);
  const ready = drawing !== null && bounds !== null;
  // The effect below depends on these two numbers, so a new trim object with equal values does not
  // compute the amplitudes again.
  const { startFrame, endFrame } = track.trim;
  const kind = track.projectKind;
  const themeId = useAppThemeId();
  const dark = useIsDarkTheme();

  useLayoutEffect(() => {
    if (!ready) return;
    // A new trim is cut from peaks already in memory, so no request is needed.
    drawing.view.setAmplitudes(normalizedPeakAmplitudes(drawing.peaks, { startFrame, endFrame }));
  }, [ready, drawing, startFrame, endFrame]);

  useLayoutEffect(() => {
    if (!drawing || !element) return;
    // An observer also reports the size that it finds, so this draws the first picture too.
    const observer = new ResizeObserver(() =>
      applyWaveformTheme(drawing.view, element, kind, themeId, dark),
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, [drawing, element, kind, themeId, dark]);

  /** Moves the progress without drawing the component again. Null until the waveform is there. */
  const showTime = useMemo(
    () =>
      ready && element
        ? (time: number) => renderCardProgress(drawing.view, element, bounds, time)
        : null,
    [ready, drawing, element, bounds],
  );

  // A trim error comes first, since without bounds nothing is loaded. A silent host sets no error
  // here, so its cards go on showing as loading while they retry.
  const error = trimError ?? loadError;
  return { attach, bounds, showTime, error, loading: wanted && !ready && !error };
}

function renderCardProgress(
  view: WaveformView,
  slider: HTMLElement,
  bounds: TrimBounds,
  time: number,
) {
  view.setProgress(fractionOfViewAtTime(bounds, time));
  // Rounding can step over the trim's edge, so the clamp comes after it: an end at 5.96 s rounds
  // to 6 and is brought back to 5.96.
  const seconds = clampToView(bounds, Math.round(time * 10) / 10);
  // This may be called on each frame, but the attributes change only when the tenth does.
  if (slider.getAttribute("aria-valuenow") === String(seconds)) return;
  slider.setAttribute("aria-valuenow", String(seconds));
  // The spoken text counts from the trim's start: 4.5 s in a trim that starts at 2 s is read as
  // "0:02".
  slider.setAttribute("aria-valuetext", formatPlaybackTime(seconds - bounds.startSeconds));
}

function useTrimBounds({ sourceSampleRateHz, sourceFrameCount, trim }: PreviewTrack) {
  const { startFrame, endFrame } = trim;
  // The memo depends on plain numbers, so an equal track object keeps the same bounds object, and
  // showTime is not rebuilt. A throw becomes a value that the card can show, and does not break
  // rendering.
  return useMemo(() => {
    try {
      const source = { sourceSampleRateHz, sourceFrameCount, trim: { startFrame, endFrame } };
      return { bounds: generatedAudioTrimBounds(source), trimError: null };
    } catch (error) {
      const fallback = "The generated audio card has invalid waveform metadata.";
      return { bounds: null, trimError: errorMessage(error, fallback) };
    }
  }, [sourceSampleRateHz, sourceFrameCount, startFrame, endFrame]);
}

const RETRY_PAUSE_MS = 2000;

function useDrawing(track: PreviewTrack, element: HTMLElement | null, docked: boolean) {
  const [drawing, setDrawing] = useState<{ view: WaveformView; peaks: PeakStore } | null>(null);
  const [loadError, setLoadError] = useState<string | null>(null);
  // The effect event reads the latest track without being a dependency, so a new title or trim
  // does not load the peaks again. It also means that other audio would not be noticed.
  const loadPeaks = useEffectEvent((signal: AbortSignal) =>
    loadTrackPeaks(track, { signal, urgent: docked }),
  );

  useEffect(() => {
    if (!element) return;
    const request = new AbortController();
    let view: WaveformView | undefined;
    let retry: ReturnType<typeof setTimeout> | undefined;
    const load = () =>
      loadPeaks(request.signal).then(
        (peaks) => {
          // An answer can still arrive after the cleanup. Without this check it would create a
          // view that nothing destroys.
          if (request.signal.aborted) return;
          view = new WaveformView(element);
          setDrawing({ view, peaks });
          setLoadError(null);
        },
        (error) => {
          if (request.signal.aborted) return;
          // That the host is silent is said once, by the page, and not by each of its cards.
          if (docked || !(error instanceof NoAnswerError)) {
            setLoadError(errorMessage(error, "Failed to load generated audio."));
          }
          // The bar stays failed until the next press, which makes a new card.
          if (!docked && isHostAwayError(error)) retry = setTimeout(load, RETRY_PAUSE_MS);
        },
      );
    // Only a fresh start clears the message. A retry leaves it standing until peaks arrive, so it
    // does not flicker every two seconds.
    setLoadError(null);
    void load();
    return () => {
      // Aborting first makes late answers do nothing, so none of them can schedule a retry after
      // the timer is cleared.
      request.abort();
      clearTimeout(retry);
      view?.destroy();
      setDrawing(null);
    };
  }, [element, docked]);

  return { drawing, loadError };
}

function useIsOnScreen(element: Element | null) {
  // Starting at false means that nothing is requested before the observer's first report.
  const [onScreen, setOnScreen] = useState(false);
  useEffect(() => {
    if (!element) return;
    // One callback can carry several changes of the same element, and the last entry is the
    // current one.
    const observer = new IntersectionObserver((entries) =>
      setOnScreen(entries.at(-1)?.isIntersecting ?? false),
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, [element]);
  return onScreen;
}
