/*
 * Creates one `EditorPlayback` for the surrounding timeline, keeps it open while mounted, and
 * hands it to the controls below through context. The hook merges its state with the timeline's,
 * so a control sees both as one.
 */
import { createContext, type ReactNode, useContext, useEffect, useState } from "react";
import { useStore } from "../../ui/store";
import { useLatest } from "../../ui/use-latest";
import { useTimeline, useTimelineClip, useTimelineState } from "../timeline/timeline-provider";
import { EditorPlayback, type PlaybackSubject } from "./editor-playback";

const GeneratedAudioPlaybackContext = createContext<EditorPlayback | null>(null);

/** Stands inside a `TimelineProvider`. */
export function GeneratedAudioEditorPlaybackProvider({
  title = "Generated audio",
  kind,
  children,
}: Partial<PlaybackSubject> & { children: ReactNode }) {
  const timeline = useTimeline();
  const { clip } = useTimelineClip();
  // The playback outlives a render, so it reads title and kind through this ref and finds the
  // current ones when asked.
  const subject = useLatest({ title, kind });
  const [playback] = useState(() => new EditorPlayback(timeline, () => subject.current));
  // `open` answers its own cleanup, which silences the playback and releases the session on
  // unmount.
  useEffect(() => playback.open(), [playback]);
  // The system reads all of these through the playback.
  useEffect(playback.refresh, [playback, title, kind, clip]);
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
  const { paused, ...state } = useStore(playback.state);
  const { resume, pause, seek, stopAndReset } = playback;
  // Running sound wins over a remembered pause, so the two flags are never true together.
  const isPaused = paused && !isPlaying;
  return { ...state, isPlaying, isPaused, resume, pause, seek, stopAndReset };
}
