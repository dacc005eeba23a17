import { useCallback } from "react";
import {
  FIXED_SONG_MODEL,
  pickDefaultSongModel,
  SONG_MODEL_IDS,
} from "../../../shared/kinds/song-models";
import { describeFailure } from "../../api/api-client";
import { apiGetSongOptions } from "../../api/song-requests";
import { getCloudGenerationSettings, loadModelOffer } from "../model-offer";
import { useLastGood } from "../use-last-good";

const MODEL_SOURCE = {
  modelIds: SONG_MODEL_IDS,
  loadCloudStatus: getCloudGenerationSettings,
};
const NO_MODELS: readonly string[] = [];

/** The catalogue and the models on offer. After a failed load, those of the last good one stand. */
export function useSongOptions(cloudGenerationEnabled: boolean) {
  const load = useCallback(async () => {
    const offering = loadModelOffer(MODEL_SOURCE, cloudGenerationEnabled);
    const [options, offer] = await Promise.all([apiGetSongOptions(), offering]);
    return { ...offer, options };
  }, [cloudGenerationEnabled]);
  const { value, status, failure, unanswered, reload } = useLastGood(load);
  const availableModelIds = value?.modelIds ?? NO_MODELS;
  return {
    status,
    failure:
      status === "failed" ? describeFailure(failure) || "Could not load song options." : null,
    unanswered,
    options: value?.options,
    availableModelIds,
    defaultModelId: pickDefaultSongModel(
      availableModelIds.includes(FIXED_SONG_MODEL.id),
      false,
      value?.cloud,
    ),
    reload,
  };
}
