import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from "react";
import {
  createTimelineAudioEngine,
  type TimelineAudioEngine,
  type TimelineTrack,
} from "../../playback/engine/timeline-engine";
import { useLatest } from "../../ui/use-latest";
import { Timeline, type TimelineOptions } from "./timeline";

interface TimelineTracks {
  /** Keep the same array while nothing has changed: another one ends playback. */
  tracks: readonly TimelineTrack[];
  /** Without it, nothing can be trimmed. */
  onTracksChange?(tracks: readonly TimelineTrack[]): void;
}

/** The options are read once. */
interface TimelineProviderProps extends TimelineOptions, TimelineTracks {
  createEngine?(): TimelineAudioEngine;
  onReady?(): void;
  /** The engine could not be made. */
  onError?(error: unknown): void;
  children: ReactNode;
}

const TimelineContext = createContext<Timeline | null>(null);
const TracksContext = createContext<TimelineTracks>({ tracks: [] });

/** One timeline, for the view, the transport and the handles below it. */
export function TimelineProvider(props: TimelineProviderProps) {
  const { tracks, onTracksChange, children } = props;
  const [timeline] = useState(() => {
    const timeline = new Timeline(props);
    timeline.setTracks(tracks);
    return timeline;
  });
  const latest = useLatest(props);

  useLayoutEffect(() => timeline.setTracks(tracks), [timeline, tracks]);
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

  const shown = useMemo(() => ({ tracks, onTracksChange }), [tracks, onTracksChange]);
  return (
    <TimelineContext value={timeline}>
      <TracksContext value={shown}>{children}</TracksContext>
    </TimelineContext>
  );
}

export function useTimeline() {
  const timeline = useContext(TimelineContext);
  if (!timeline) throw new Error("useTimeline must be used inside TimelineProvider");
  return timeline;
}

export function useTimelineState() {
  const timeline = useTimeline();
  return useSyncExternalStore(timeline.subscribe, timeline.getState);
}

export function useTimelineTracks() {
  return useContext(TracksContext);
}
