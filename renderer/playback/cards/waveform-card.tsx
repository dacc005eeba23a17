/*
 * Chooses between two players with the same look, depending on whether a persistent preview store
 * is provided. With a store, the card sends its presses and seeks there and shows the time that
 * the store reports. Without one, it creates its own playback once the waveform is drawn, and
 * destroys it when the waveform goes or the card unmounts. In both cases a change of audio mounts
 * a new card, while a new title or trim is passed to the existing one.
 */
import { useContext, useEffect, useEffectEvent, useMemo, useRef, useState } from "react";
import { type PreviewTrack, previewTrackKey } from "../engine/preview-track";
import { PersistentPreviewContext, usePersistentPreview } from "../player/persistent-preview";
import { loadAudioPreviewBar } from "../player/preview-bar-slot";
import type { PersistentPreviewStore } from "../player/preview-store";
import { LocalCardPlayback } from "./local-card-playback";
import { useCardWaveform } from "./use-card-waveform";
import { WaveformCardFace } from "./waveform-card-face";

interface GeneratedAudioWaveformCardProps extends PreviewTrack {
  /** A short text at the right. */
  meta?: string;
  /** Turning this off stops a card that plays by itself. Turning it on starts nothing. */
  active?: boolean;
  /**
   * Only a card that plays by itself reports this; with a persistent player it is not called.
   */
  onActiveChange?(active: boolean): void;
}

/**
 * The small player of one variation. On a route with the persistent player it is that player's
 * remote control; anywhere else it plays by itself.
 */
export function GeneratedAudioWaveformCard({
  meta,
  active,
  onActiveChange,
  ...track
}: GeneratedAudioWaveformCardProps) {
  const store = useContext(PersistentPreviewContext);
  // With the trim set to zero, trimming does not change the key, so the card keeps its waveform
  // and its playback.
  const audioKey = previewTrackKey({ ...track, trim: { startFrame: 0, endFrame: 0 } });
  return store ? (
    <MirrorCard key={audioKey} store={store} track={track} meta={meta} />
  ) : (
    <LocalCard
      key={audioKey}
      track={track}
      meta={meta}
      active={active}
      onActiveChange={onActiveChange}
    />
  );
}

interface CardProps {
  track: PreviewTrack;
  meta?: string;
}

function MirrorCard({ store, track, meta }: CardProps & { store: PersistentPreviewStore }) {
  const waveform = useCardWaveform(track);
  // This key includes the real trim, unlike the one that decides on mounting anew.
  const { state } = usePersistentPreview(previewTrackKey(track));
  const { showTime } = waveform;
  const startSeconds = waveform.bounds?.startSeconds ?? 0;
  const isInPlayer = state.track !== null;
  /** Where the user clicked before this track was in the player. */
  const pendingSeek = useRef<number | null>(null);

  // The first press must not wait for the bar's code.
  useEffect(() => void loadAudioPreviewBar().catch(() => {}), []);

  // The track object is built anew whenever the outer card renders, so this runs after each such
  // render and passes on a changed title or trim.
  useEffect(() => store.refreshTrack(track), [store, track]);

  useEffect(() => {
    if (!showTime) return;
    // A waveform that is drawn again, for one after scrolling back, must show the kept seek and
    // not the start.
    if (!isInPlayer) return showTime(pendingSeek.current ?? startSeconds);
    // The returned function ends the subscription, so a new session or a new drawing does not
    // leave the old one running.
    return store.followTime(state.session, showTime);
  }, [store, state.session, showTime, isInPlayer, startSeconds]);

  return (
    <WaveformCardFace
      track={track}
      waveform={waveform}
      meta={meta}
      active={state.active}
      pending={state.pending}
      getCurrentTime={() =>
        isInPlayer ? store.getSnapshot().currentTime : (pendingSeek.current ?? startSeconds)
      }
      onToggle={() => {
        // The track has to be in the player before the seek is sent. Zero is a valid time, hence
        // the comparison with null, and clearing it afterwards keeps a later press from jumping
        // back.
        store.toggle(track);
        if (pendingSeek.current !== null) store.seek(pendingSeek.current);
        pendingSeek.current = null;
      }}
      onSeek={(time) => {
        // Outside the player there is nothing to seek yet, so the time is kept for the first press
        // and only shown.
        if (isInPlayer) return store.seek(time);
        pendingSeek.current = time;
        showTime?.(time);
      }}
    />
  );
}

function LocalCard({
  track,
  meta,
  active: wanted,
  onActiveChange,
}: CardProps & Pick<GeneratedAudioWaveformCardProps, "active" | "onActiveChange">) {
  const waveform = useCardWaveform(track);
  const { showTime, bounds } = waveform;
  // This is state and not a ref, because the button and the effects below must react when the
  // playback appears or goes.
  const [playback, setPlayback] = useState<LocalCardPlayback | null>(null);
  const [active, setActive] = useState(false);
  const [pending, setPending] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // It is null until the waveform is drawn, so no playback exists before there is a place to show
  // its time.
  const subject = useMemo(
    () => (showTime && bounds ? { track, bounds, showTime } : null),
    [track, bounds, showTime],
  );
  // The effect that creates the playback depends on this boolean alone. With the subject itself as
  // a dependency, each new title or trim would cut off the sound.
  const ready = subject !== null;

  const reportActive = useEffectEvent((isActive: boolean) => {
    setActive(isActive);
    onActiveChange?.(isActive);
  });
  const createPlayback = useEffectEvent(
    () =>
      subject &&
      new LocalCardPlayback(subject, {
        onActiveChange: reportActive,
        onPendingChange: setPending,
        onError: setError,
      }),
  );

  useEffect(() => {
    if (!ready) return;
    const created = createPlayback();
    setPlayback(created);
    return () => {
      // This also runs when the card scrolls off screen, since the subject then becomes null, and
      // it ends any sound.
      created?.destroy();
      setPlayback(null);
      setError(null);
    };
  }, [ready]);

  useEffect(() => {
    // It also runs right after creation, which draws the first progress before anything is played.
    if (subject) playback?.update(subject);
  }, [playback, subject]);

  useEffect(() => {
    // Only an explicit false stops the sound; a parent that leaves the property out has no say in
    // it.
    if (wanted === false) playback?.stop();
  }, [playback, wanted]);

  return (
    <WaveformCardFace
      track={track}
      waveform={waveform}
      meta={meta}
      active={active}
      pending={pending}
      disabled={!playback || pending}
      playbackError={error}
      getCurrentTime={() => playback?.getCurrentTime() ?? 0}
      onToggle={() => (active ? playback?.stop() : void playback?.play())}
      onSeek={(time) => playback?.seek(time)}
    />
  );
}
