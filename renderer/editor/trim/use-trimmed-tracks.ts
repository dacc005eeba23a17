/*
 * Keeps the one-track list that the timeline draws for a take in step with the save queue. Edits
 * arrive as whole lists: `preview` only shows them, while `commit` finds the clip, converts it to
 * source frames and enqueues the trim if it is new. A refreshed take passes through the queue
 * first, and the track is rebuilt only if the queue's trim differs from the shown one.
 */
import { useCallback, useEffect, useRef, useState } from "react";
import type { VariationView } from "../../api/generated-audio-views";
import type { TimelineTrack } from "../../playback/engine/timeline-engine";
import { clipOf } from "../timeline/timeline";
import { buildClipTrack } from "./clip-track";
import { currentVariationTrim, sameTrim, type VariationTrim } from "./trim-model";
import type { TrimSaveQueue } from "./trim-save-queue";
import type { LoadedAudio } from "./use-variation-audio";

type Tracks = readonly TimelineTrack[];

/** The take as the timeline shows it. Edits go to the queue, and win over what the host reports. */
export function useTrimmedTracks(
  variation: VariationView,
  { audioBuffer, waveformData, geometry }: LoadedAudio,
  saveQueue: TrimSaveQueue,
) {
  const { id, ordinal } = variation;
  const name = `Variation ${ordinal}`;
  const gestureFlagRef = useRef(false);

  const buildVariationTrack = useCallback(
    (trim: VariationTrim) =>
      buildClipTrack(
        { trackId: `track-${id}`, clipId: `clip-${id}`, name, audioBuffer, waveformData },
        geometry.decodedGeometryFromTrim(trim),
      ),
    [id, name, audioBuffer, waveformData, geometry],
  );
  const trimOf = useCallback(
    (tracks: Tracks) => {
      // A list without a clip has no trim, so callers must expect undefined.
      const clip = clipOf(tracks);
      return clip && geometry.sourceTrimFromDecodedClip(clip);
    },
    [geometry],
  );

  const [tracks, setTracks] = useState<Tracks>(() => [
    buildVariationTrack(
      saveQueue.isSettled() ? currentVariationTrim(variation) : saveQueue.desiredTrim(),
    ),
  ]);

  useEffect(() => {
    // A refresh must not pull the clip from under the user's pointer.
    if (gestureFlagRef.current) return;
    saveQueue.reconcilePersisted(currentVariationTrim(variation));
    const trim = saveQueue.desiredTrim();
    setTracks((shown) => (sameTrim(trimOf(shown), trim) ? shown : [buildVariationTrack(trim)]));
  }, [variation, saveQueue, trimOf, buildVariationTrack]);

  function commit(changed: Tracks) {
    setTracks(changed);
    const trim = trimOf(changed);
    // With no clip in the list, the tracks still change but the queue keeps its last trim.
    if (trim && !saveQueue.isDesired(trim)) void saveQueue.enqueue(trim);
  }

  return {
    name,
    tracks,
    trim: trimOf(tracks) ?? currentVariationTrim(variation),
    gestureFlagRef,
    preview: setTracks,
    commit,
    // Takes the same way as an edit on the timeline, so the new trim is both shown and saved.
    applyTrim: (trim: VariationTrim) => commit([buildVariationTrack(trim)]),
  };
}
