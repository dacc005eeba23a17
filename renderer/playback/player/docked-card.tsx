/*
 * Shows the current track's waveform and, once that is ready, runs the playback of one session.
 * Presses and seeks go to the store, whose changes the playback follows, and the store's time
 * comes back to move the waveform.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { errorMessage } from "../../../shared/errors";
import { fetchTrackAudioBytes } from "../cards/track-assets";
import { useCardWaveform } from "../cards/use-card-waveform";
import { WaveformCardFace } from "../cards/waveform-card-face";
import type { PreviewTrack } from "../engine/preview-track";
import { startDockedPlayback } from "./docked-playback";
import type { PreviewStatus } from "./persistent-preview";
import type { PersistentPreviewStore } from "./preview-store";

interface DockedCardProps {
  store: PersistentPreviewStore;
  state: PreviewStatus;
  track: PreviewTrack;
}

/** The waveform card in the bar, which makes the persistent player's sound. Key it by session. */
export function DockedCard({ store, state, track }: DockedCardProps) {
  const { session } = state;
  const waveform = useCardWaveform(track, { docked: true });
  const { bounds, showTime } = waveform;
  const [playbackError, setPlaybackError] = useState<string | null>(null);
  // Reads the latest track without being a dependency, so a new title does not tear down the
  // running player.
  const fetchAudio = useEffectEvent((signal: AbortSignal) => fetchTrackAudioBytes(track, signal));
  // Reduced to a boolean so that a new function in its place does not restart the playback.
  const ready = showTime !== null;

  useEffect(() => {
    if (!ready || !bounds) return;
    try {
      // The returned function is the effect's cleanup, which ends the playback on unmount.
      return startDockedPlayback({ store, session, bounds, fetchAudio, onError: setPlaybackError });
    } catch (error) {
      setPlaybackError(errorMessage(error, "Failed to load generated audio."));
      store.report(session, FAILED);
    }
  }, [store, session, bounds, ready]);

  useEffect(() => {
    if (waveform.error) store.report(session, FAILED);
  }, [store, session, waveform.error]);

  useEffect(() => {
    if (showTime) return store.followTime(session, showTime);
  }, [store, session, showTime]);

  return (
    <WaveformCardFace
      track={track}
      waveform={waveform}
      active={state.active}
      pending={state.pending}
      playbackError={playbackError ?? state.error}
      getCurrentTime={() => store.getSnapshot().currentTime}
      onToggle={() => store.toggle(track)}
      onSeek={(time) => store.seek(time)}
    />
  );
}

/**
 * Clears the wish and the wait together with the failure, so nothing stays pending.
 */
const FAILED = { active: false, pending: false, failed: true };
