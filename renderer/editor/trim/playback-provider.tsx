import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useState,
  useSyncExternalStore,
} from "react";
import { useLatest } from "../../ui/use-latest";
import { useTimeline, useTimelineState } from "../timeline/timeline-provider";
import { EditorPlayback, type PlaybackSubject } from "./editor-playback";

const GeneratedAudioPlaybackContext = createContext<EditorPlayback | null>(null);

/** Stands inside a `TimelineProvider`. */
export function GeneratedAudioEditorPlaybackProvider({
  title = "Generated audio",
  kind,
  startTime = 0,
  endTime,
  children,
}: Partial<PlaybackSubject> & { children: ReactNode }) {
  const timeline = useTimeline();
  const subject = useLatest({ title, kind, startTime, endTime });
  const [playback] = useState(() => new EditorPlayback(timeline, () => subject.current));
  useEffect(() => playback.open(), [playback]);
  // The system reads all of these through `subject`.
  useEffect(playback.refresh, [playback, title, kind, startTime, endTime]);
  return <GeneratedAudioPlaybackContext value={playback}>{children}</GeneratedAudioPlaybackContext>;
}

export function useGeneratedAudioPlayback() {
  const playback = useContext(GeneratedAudioPlaybackContext);
  if (!playback) {
    throw new Error(
      "Generated audio playback controls require GeneratedAudioEditorPlaybackProvider.",
    );
  }
  const { isPlaying } = useTimelineState();
  const { paused, ...state } = useSyncExternalStore(playback.subscribe, playback.getState);
  const { play, playRange, pause, seek, stopAndReset } = playback;
  const isPaused = paused && !isPlaying;
  return { ...state, isPlaying, isPaused, play, playRange, pause, seek, stopAndReset };
}
