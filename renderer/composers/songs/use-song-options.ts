import { useCallback, useEffect, useState } from "react";
import {
  FIXED_SONG_MODEL,
  pickDefaultSongModel,
  SONG_MODEL_IDS,
} from "../../../shared/kinds/song-models";
import { describeFailure, NoAnswerError } from "../../api/api-client";
import { poll } from "../../api/polling";
import { apiGetSongOptions } from "../../api/song-requests";
import { useLoaded } from "../../api/use-loaded";
import { getCloudGenerationSettings, loadModelOffer, MODELS_RETRY_MS } from "../model-offer";

const MODEL_SOURCE = {
  modelIds: SONG_MODEL_IDS,
  loadCloudStatus: getCloudGenerationSettings,
};
const NO_MODELS: readonly string[] = [];

/** The catalogue and the models on offer. After a failed load, those of the last good one stand. */
export function useSongOptions(cloudGenerationEnabled: boolean) {
  const load = useCallback(
    () => Promise.all([apiGetSongOptions(), loadModelOffer(MODEL_SOURCE, cloudGenerationEnabled)]),
    [cloudGenerationEnabled],
  );
  const { state, reload } = useLoaded(load);
  const unanswered = state.status === "failed" && state.failure instanceof NoAnswerError;
  useEffect(() => {
    // Reloads only once the host is back, so that the form doesn't blink at every try.
    if (unanswered) return poll(() => load().then(reload, () => {}), { everyMs: MODELS_RETRY_MS });
  }, [unanswered, load, reload]);

  const [lastGood, setLastGood] = useState<Awaited<ReturnType<typeof load>>>();
  if (state.status === "ready" && state.value !== lastGood) setLastGood(state.value);

  const [options, offer] = lastGood ?? [];
  const availableModelIds = offer?.modelIds ?? NO_MODELS;
  return {
    status: state.status,
    failure:
      state.status === "failed"
        ? describeFailure(state.failure) || "Could not load song options."
        : null,
    unanswered,
    options,
    availableModelIds,
    defaultModelId: pickDefaultSongModel(
      availableModelIds.includes(FIXED_SONG_MODEL.id),
      false,
      offer?.cloud,
    ),
    reload,
  };
}
