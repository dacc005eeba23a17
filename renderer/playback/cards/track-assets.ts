import { peakStoreForVariation } from "../../../shared/peaks/audiowaveform";
import {
  fetchVariationAudio,
  fetchVariationAudioBytes,
  fetchVariationPeaks,
} from "../../api/variation-assets";
import type { PlayableVariation } from "../engine/preview-track";
import { RequestQueue } from "./request-queue";

/** A browser opens six connections to one origin. Two stay free for audio and for clicks. */
const peaksRequests = new RequestQueue(4);

export function fetchTrackAudio(track: PlayableVariation, signal: AbortSignal) {
  return fetchVariationAudio(...addressOf(track), signal);
}

export function fetchTrackAudioBytes(track: PlayableVariation, signal: AbortSignal) {
  return fetchVariationAudioBytes(...addressOf(track), signal);
}

/** `urgent` is for peaks that a sound is waiting for: they pass the queue. */
export async function loadTrackPeaks(
  track: PlayableVariation,
  { signal, urgent }: { signal: AbortSignal; urgent: boolean },
) {
  const request = () => fetchVariationPeaks(...addressOf(track), signal);
  const bytes = await (urgent ? request() : peaksRequests.run(request, signal));
  return peakStoreForVariation(bytes, track);
}

function addressOf({ projectKind, projectId, variationId, generationJobId }: PlayableVariation) {
  return [projectKind, projectId, variationId, generationJobId] as const;
}
