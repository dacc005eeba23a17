import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
} from "react";
import {
  createTimelineAudioEngine,
  type TimelineAudioEngine,
  type TimelineClip,
} from "../../playback/engine/timeline-engine";
import { useStore } from "../../ui/store";
import { useLatest } from "../../ui/use-latest";
import { Timeline, type TimelineOptions } from "./timeline";

interface ShownClip {
  /** Keep the same object while nothing has changed: another one ends playback. */
  clip: TimelineClip;
  /** Hears of every step of a trim, before it is committed. */
  onClipChange(clip: TimelineClip): void;
}

/** The zoom is read once. */
interface TimelineProviderProps extends TimelineOptions, ShownClip {
  createEngine?(): TimelineAudioEngine;
  onReady?(): void;
  /** The engine could not be made. */
  onError?(error: unknown): void;
  children: ReactNode;
}

const TimelineContext = createContext<Timeline | null>(null);
const ClipContext = createContext<ShownClip | null>(null);

/** One timeline, for the view, the transport and the handles below it. */
export function TimelineProvider(props: TimelineProviderProps) {
  const { clip, onClipChange, children } = props;
  const [timeline] = useState(() => new Timeline(props));
  const latest = useLatest(props);

  useLayoutEffect(() => timeline.setClip(clip), [timeline, clip]);
  useEffect(() => {
    const { createEngine = createTimelineAudioEngine, onReady, onError } = latest.current;
    try {
      const close = timeline.open(createEngine());
      onReady?.();
      return close;
    } catch (error) {
      if (!onError) throw error;
      onError(error);
    }
  }, [timeline, latest]);

  const shown = useMemo(() => ({ clip, onClipChange }), [clip, onClipChange]);
  return (
    <TimelineContext value={timeline}>
      <ClipContext value={shown}>{children}</ClipContext>
    </TimelineContext>
  );
}

export function useTimeline() {
  const timeline = useContext(TimelineContext);
  if (!timeline) throw new Error("useTimeline must be used inside TimelineProvider");
  return timeline;
}

export function useTimelineState() {
  return useStore(useTimeline().state);
}

export function useTimelineClip() {
  const shown = useContext(ClipContext);
  if (!shown) throw new Error("useTimelineClip must be used inside TimelineProvider");
  return shown;
}
