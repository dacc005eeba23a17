/*
 * Joins the trim gestures to React. An effect attaches them to the wrapping element, and they
 * reach the current props and playback through one object that is looked up at each use. A grab
 * flows back as state into the ARIA attributes of the handles, which the view inside receives
 * through context. Spoken feedback goes to a hidden live region.
 */
import { type ReactNode, type RefObject, useEffect, useId, useMemo, useRef, useState } from "react";
import { clamp } from "../../../shared/clamp";
import type { TimelineClip } from "../../playback/engine/timeline-engine";
import { useLatest } from "../../ui/use-latest";
import { clipSeconds } from "../timeline/timeline";
import { useTimeline, useTimelineClip } from "../timeline/timeline-provider";
import {
  type ClipEdge,
  type TimelineInteraction,
  TimelineInteractionContext,
} from "../timeline/timeline-view";
import { useGeneratedAudioPlayback } from "./playback-provider";
import { TrimGestures, type TrimSurroundings } from "./trim-gestures";
import { samplesPerBeat } from "./trim-model";

interface TrimLayerProps {
  /** The layer keeps it true for as long as a gesture lasts. */
  gestureFlagRef?: RefObject<boolean>;
  /** A gesture has ended. A cancelled one hands back the clip as it was. */
  onClipCommit(clip: TimelineClip): void;
  /** What is trimmed, for the names of the handles. */
  trimLabel: string;
  tempoBpm?: number | null;
  children: ReactNode;
}

/**
 * The 10 and 50 milliseconds must match `keyboardTrimStepSamples`.
 */
const INSTRUCTIONS =
  "Press Space or Enter to begin trimming, use the left and right arrow keys to adjust by 10 milliseconds, hold Shift to adjust by 50 milliseconds, then press Space or Enter to commit or Escape to cancel.";
/**
 * Begins with a space because it follows the other text in the same paragraph. It appears when the
 * tempo gives a beat length, which is also when dragging snaps.
 */
const BEAT_INSTRUCTIONS =
  " Dragging a handle snaps it to the beat; hold Option to drag freely. Arrow keys never snap.";

/** Gives the `TimelineView` inside it its trim handles. Previews go to the timeline's listener. */
export function GeneratedAudioTrimLayer(props: TrimLayerProps) {
  const { gestureFlagRef, onClipCommit, trimLabel, tempoBpm = null, children } = props;
  const timeline = useTimeline();
  const playback = useGeneratedAudioPlayback();
  const { onClipChange } = useTimelineClip();
  const layer = useRef<HTMLDivElement>(null);
  const instructionsId = useId();
  const [grabbedEdge, setGrabbedEdge] = useState<ClipEdge | null>(null);
  const [announcement, announce] = useState("");

  const surroundings = useLatest<TrimSurroundings>({
    tempoBpm,
    announce,
    onPreview: onClipChange,
    onCommit: onClipCommit,
    onGrab(edge) {
      // The ref changes at once, whereas the state shows up with a later render. Code that asks
      // between the two already sees the gesture.
      if (gestureFlagRef) gestureFlagRef.current = edge !== null;
      setGrabbedEdge(edge);
    },
    stopPlayback: () => playback.stopAndReset(0),
    seek(time) {
      // The clip is read at the time of the seek. For a clip from 2 to 5 seconds, a click at 6
      // plays from 5 and a click at 1 from 2.
      const { start, end } = clipSeconds(timeline.getClip());
      playback.seek(clamp(time, start, end));
    },
  });
  // Props are kept out of the dependencies. If a changed tempo or callback ran this again, the
  // cleanup would drop the gesture in progress.
  useEffect(() => {
    if (!layer.current) return;
    return new TrimGestures(timeline, () => surroundings.current).watch(layer.current);
  }, [timeline, surroundings]);

  // Rebuilt when the grabbed edge or the label changes, since the handle attributes depend on
  // them. Seeking goes through the ref and needs no rebuild.
  const interaction = useMemo<TimelineInteraction>(
    () => ({
      seek: (time) => surroundings.current.seek(time),
      handleProps: (edge) => ({
        role: "button",
        tabIndex: 0,
        "aria-label": `Trim ${edge === "left" ? "start" : "end"} for ${trimLabel}`,
        "aria-roledescription": "trim handle",
        "aria-describedby": instructionsId,
        "aria-keyshortcuts": "Space Enter ArrowLeft ArrowRight Escape",
        "aria-disabled": false,
        "aria-grabbed": edge === grabbedEdge,
        "aria-pressed": edge === grabbedEdge,
      }),
    }),
    [surroundings, trimLabel, instructionsId, grabbedEdge],
  );

  return (
    <div ref={layer} className="relative">
      <p id={instructionsId} className="sr-only">
        {INSTRUCTIONS}
        {samplesPerBeat(tempoBpm, timeline.sampleRate) !== null && BEAT_INSTRUCTIONS}
      </p>
      <p aria-live="polite" aria-atomic className="sr-only">
        {announcement}
      </p>
      <TimelineInteractionContext value={interaction}>{children}</TimelineInteractionContext>
    </div>
  );
}
