/*
 * Holds the clip that the timeline draws for one take and keeps it in step with the save queue.
 * `preview` changes only the clip, while `commit` also turns it back into a source trim and
 * enqueues that. When the take is refreshed, the queue weighs the reported trim against its own
 * edit before anything is drawn.
 */
import { useCallback, useEffect, useRef, useState } from "react";
import type { VariationTrim } from "../../../shared/kinds/generated-audio-views";
import type { VariationView } from "../../api/generated-audio-views";
import type { TimelineClip } from "../../playback/engine/timeline-engine";
import { buildClip } from "./clip";
import { currentVariationTrim, sameTrim } from "./trim-model";
import type { TrimSaveQueue } from "./trim-save-queue";
import type { LoadedAudio } from "./use-variation-audio";

/** The take as the timeline shows it. Edits go to the queue, and win over what the host reports. */
export function useTrimmedClip(
  variation: VariationView,
  { audioBuffer, waveformData, geometry }: LoadedAudio,
  saveQueue: TrimSaveQueue,
) {
  const { id, ordinal } = variation;
  const gestureFlagRef = useRef(false);

  const buildVariationClip = useCallback(
    (trim: VariationTrim) =>
      buildClip(
        { id: `clip-${id}`, name: `Variation ${ordinal}`, audioBuffer, waveformData },
        geometry.decodedGeometryFromTrim(trim),
      ),
    [id, ordinal, audioBuffer, waveformData, geometry],
  );

  // An unsettled queue may hold an edit newer than the take, for example when its page closed in
  // mid-save.
  const [clip, setClip] = useState(() =>
    buildVariationClip(
      saveQueue.isSettled() ? currentVariationTrim(variation) : saveQueue.desiredTrim(),
    ),
  );

  useEffect(() => {
    // A refresh must not pull the clip from under the user's pointer.
    if (gestureFlagRef.current) return;
    saveQueue.reconcilePersisted(currentVariationTrim(variation));
    // Right to show whether the report was taken in or refused.
    const trim = saveQueue.desiredTrim();
    setClip((shown) =>
      sameTrim(geometry.sourceTrimFromDecodedClip(shown), trim) ? shown : buildVariationClip(trim),
    );
  }, [variation, saveQueue, geometry, buildVariationClip]);

  function commit(changed: TimelineClip) {
    setClip(changed);
    const trim = geometry.sourceTrimFromDecodedClip(changed);
    // A clip dragged from 5–100 and put back there starts no save.
    if (!saveQueue.isDesired(trim)) void saveQueue.enqueue(trim);
  }

  return {
    clip,
    trim: geometry.sourceTrimFromDecodedClip(clip),
    gestureFlagRef,
    preview: setClip,
    commit,
    applyTrim: (trim: VariationTrim) => commit(buildVariationClip(trim)),
  };
}
