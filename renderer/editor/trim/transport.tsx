/*
 * Connects the toolbar buttons and the Space key to the timeline, which handles zoom, scrolling
 * and looping, and to the playback, which plays, pauses and stops. The trim resets belong to the
 * parent: the buttons stop playback first and then call the handler from the props. Rendered state
 * decides which tools are enabled, while the key handler, the refitting hook and the clock read
 * the timeline directly at the moment they need it.
 */
import { useEffect, useLayoutEffect, useRef } from "react";
import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import { subscribeSpaceShortcut } from "../../playback/player/space-shortcut";
import { Notice } from "../../ui/notice";
import { useLatest } from "../../ui/use-latest";
import { EditorToolbar, playbackClockText, type Tool } from "../editor-toolbar";
import { clipSeconds } from "../timeline/timeline";
import { useTimeline, useTimelineClip, useTimelineState } from "../timeline/timeline-provider";
import { ExportMenu, type ExportMenuProps } from "./export-menu";
import { useGeneratedAudioPlayback } from "./playback-provider";

interface TransportProps extends ExportMenuProps {
  projectKind: GeneratedAudioProjectKind;
  /** The zoom level that shows all of the audio. */
  fitSamplesPerPixel?: number | null;
  onResetLeftTrim?(): void;
  onResetRightTrim?(): void;
  onResetTrim?(): void;
  resetLeftTrimDisabled?: boolean;
  resetRightTrimDisabled?: boolean;
  resetTrimDisabled?: boolean;
}

/** The toolbar under the waveform, and the Space key. */
export function GeneratedAudioEditorTransport(props: TransportProps) {
  // Without a fit level the fit button stays disabled and zooming out has no extra ceiling, since
  // `Infinity` stands in for it. More samples per pixel means further out, so with a fit of 200
  // the zoom-out button goes dead at 200.
  const { projectKind, fitSamplesPerPixel: fit = null } = props;
  const timeline = useTimeline();
  const { start, end } = clipSeconds(useTimelineClip().clip);
  const { isReady, isLoopEnabled, samplesPerPixel, canZoomIn, canZoomOut } = useTimelineState();
  const playback = useGeneratedAudioPlayback();
  const { isPlaying, isPaused, playPending, playbackError, stopAndReset } = playback;

  // Whether to pause or resume is read from the timeline at the key press, not from the last
  // render.
  const toggle = useLatest(() =>
    timeline.state.current.isPlaying ? playback.pause() : playback.resume(),
  );
  useEffect(() => subscribeSpaceShortcut(() => toggle.current()), [toggle]);
  useStayFitted(fit);

  const tool = (enabled: boolean, run: () => void): Tool => ({ enabled: isReady && enabled, run });
  // A reset without a handler is disabled. Playback stops before the clip changes under it. With
  // `toStart` the position and the view go to 0; the right-hand reset passes false, so the
  // position returns to the clip's start and the view does not scroll.
  const reset = (apply: (() => void) | undefined, disabled = false, { toStart = true } = {}) =>
    tool(apply !== undefined && !disabled, () => {
      stopAndReset(toStart ? 0 : start);
      if (toStart) timeline.scrollTo(0);
      apply?.();
    });

  return (
    <>
      <EditorToolbar
        kind={projectKind}
        exportButton={<ExportMenu {...props} ready={isReady} />}
        clock={<GeneratedAudioPlaybackClock start={start} end={end} />}
        tools={{
          resetLeft: reset(props.onResetLeftTrim, props.resetLeftTrimDisabled),
          reset: reset(props.onResetTrim, props.resetTrimDisabled),
          resetRight: reset(props.onResetRightTrim, props.resetRightTrimDisabled, {
            toStart: false,
          }),
          fit: tool(fit !== null && samplesPerPixel !== fit, () =>
            timeline.setZoomLevel(fit ?? samplesPerPixel),
          ),
          zoomOut: tool(canZoomOut && samplesPerPixel < (fit ?? Infinity), () =>
            timeline.zoomOut(),
          ),
          zoomIn: tool(canZoomIn, () => timeline.zoomIn()),
          play: { ...tool(!playPending, playback.resume), pressed: isPlaying },
          pause: {
            ...tool((isPlaying || isPaused) && !playPending, playback.pause),
            pressed: isPaused,
          },
          stop: {
            ...tool(true, () => {
              // Stop stays enabled at rest and is merely dimmed, so it can still bring the clip's
              // start back into view.
              stopAndReset(start);
              timeline.reveal(start);
            }),
            dimmed: isReady && !isPlaying && !isPaused && !playPending,
          },
          loop: {
            ...tool(end > start, () => timeline.setLoopEnabled(!isLoopEnabled)),
            pressed: isLoopEnabled,
          },
        }}
      />
      {playbackError && <Notice className="mt-2.5">{playbackError}</Notice>}
    </>
  );
}

/** A timeline that showed all of the audio still does when the window has another width. */
function useStayFitted(fit: number | null) {
  const timeline = useTimeline();
  const previous = useRef(fit);
  useLayoutEffect(() => {
    // Compared with the fit from before the resize. At 200 samples per pixel and an old fit of
    // 200, a new fit of 250 sets the zoom to 250; a user who had zoomed in to 50 stays at 50.
    const wasFitted = timeline.state.current.samplesPerPixel === previous.current;
    if (fit !== null && fit !== previous.current && wasFitted) timeline.setZoomLevel(fit);
    // Stored even when nothing was zoomed. After a null fit the comparison above fails, so the
    // next real fit leaves the zoom alone.
    previous.current = fit;
  }, [timeline, fit]);
}

/** Writes its own text, so that playing renders nothing. */
function GeneratedAudioPlaybackClock({ start, end }: ReturnType<typeof clipSeconds>) {
  const timeline = useTimeline();
  const output = useRef<HTMLOutputElement>(null);
  useLayoutEffect(
    () =>
      timeline.followTime((time) => {
        // The text is compared first, because the time can move on without changing what the clock
        // shows.
        const text = playbackClockText(time, start, end);
        if (output.current && output.current.textContent !== text) {
          output.current.textContent = text;
        }
      }),
    [timeline, start, end],
  );
  return (
    <output
      ref={output}
      aria-label="Playback position"
      aria-live="off"
      data-generated-audio-editor-playback-clock
    />
  );
}
