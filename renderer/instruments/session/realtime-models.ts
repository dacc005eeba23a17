/*
 * Narrows the model catalogue to the live models that are installed and compatible, and picks one
 * from such a list.
 */
import { isOneOf } from "../../../shared/guards";
import { LIVE_MODEL_IDS, type LiveModelId } from "../../../shared/instruments/live-controls";
import type { ModelCatalogResponse } from "../../../shared/models";

export interface RealtimeModel {
  id: LiveModelId;
  shortName: string;
}

export function eligibleRealtimeModels({ models }: ModelCatalogResponse): RealtimeModel[] {
  return models.flatMap(({ id, shortName, installed, installState, compatibility }) => {
    const isUsable = installed && installState === "installed" && compatibility.compatible;
    return isUsable && isOneOf(id, LIVE_MODEL_IDS) ? [{ id, shortName }] : [];
  });
}

/** The saved model if it can play, else the smallest that can. */
export function preferredRealtimeModel(models: RealtimeModel[], savedId: LiveModelId) {
  // The saved id is tried first, then the known ids in their listed order, whatever the order of
  // `models`. An empty list gives null.
  return [savedId, ...LIVE_MODEL_IDS].find((id) => models.some((it) => it.id === id)) ?? null;
}
