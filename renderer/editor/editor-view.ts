import { clamp } from "../../shared/clamp";
import { cloudProviderForModel, STABILITY_MODEL_ID } from "../../shared/cloud-generation";
import { isOneOf } from "../../shared/guards";
import {
  ACTIVE_STATUSES,
  type InferenceJobStatus,
  TERMINAL_RETRY_STATUSES,
} from "../../shared/inference";
import type { GeneratedAudioVariationView as Variation } from "../../shared/kinds/generated-audio-views";
import { isLyriaModelId } from "../../shared/lyria";

interface VariationProgressLabel {
  label: string;
  /** In whole percent. Null for a model that doesn't tell. */
  progress: number | null;
}

/** The one that the address names, else the official one, else the newest. */
export function selectedVariationOf<Take extends { id: string }>(
  { variations, officialVariationId }: { variations: Take[]; officialVariationId: string | null },
  wantedId: string | null,
) {
  const find = (variationId: string | null) => variations.find(({ id }) => id === variationId);
  return find(wantedId) ?? find(officialVariationId) ?? variations.at(-1);
}

/** The official one, then from the newest to the oldest. */
export function sortVariationsForDisplay<Take extends Pick<Variation, "isOfficial" | "ordinal">>(
  variations: readonly Take[],
) {
  return variations.toSorted(
    (first, second) =>
      Number(second.isOfficial) - Number(first.isOfficial) || second.ordinal - first.ordinal,
  );
}

export function generationStatusLabel(status: InferenceJobStatus) {
  return status === "dispatching" ? "Starting" : status.charAt(0).toUpperCase() + status.slice(1);
}

type VariationProgress = Pick<
  Variation,
  "modelId" | "status" | "progress" | "preparationStatus" | "preparationProgress"
>;

/** Null for a variation that nothing is being done for. */
export function variationProgressLabel(
  variation: VariationProgress,
): VariationProgressLabel | null {
  const { preparationStatus, status } = variation;
  if (isOneOf(preparationStatus, ACTIVE_STATUSES)) {
    const progress = percentOf(variation.preparationProgress ?? 0);
    return { label: PREPARATION_LABELS[preparationStatus], progress };
  }
  if (!isOneOf(status, ACTIVE_STATUSES)) return null;
  const progress = isLyriaModelId(variation.modelId) ? null : percentOf(variation.progress);
  return { label: generationStatusLabel(status), progress };
}

export function becameCompleted(previous: InferenceJobStatus | undefined, now: InferenceJobStatus) {
  return isOneOf(previous, ACTIVE_STATUSES) && now === "completed";
}

export function canMakeOfficial({ status, isOfficial }: Variation) {
  return status === "completed" && !isOfficial;
}

/** What a cloud provider has been handed can't be taken back. */
export function canStopVariation({ modelId, status }: Variation) {
  return cloudProviderForModel(modelId) === null || status === "queued";
}

export function canRetryVariation(variation: Variation, cloudGenerationEnabled: boolean) {
  return (
    variationProgressLabel(variation) === null &&
    isOneOf(variation.status, TERMINAL_RETRY_STATUSES) &&
    (variation.modelId !== STABILITY_MODEL_ID || cloudGenerationEnabled)
  );
}

export function formatVariationCreatedAt(createdAt: string) {
  const time = new Date(createdAt);
  if (Number.isNaN(time.getTime())) return "Unknown time";
  return time.toLocaleString(undefined, { dateStyle: "medium", timeStyle: "short" });
}

const PREPARATION_LABELS = {
  queued: "Preparing prompt",
  dispatching: "Starting preparation",
  running: "Preparing prompt",
  cancelling: "Stopping preparation",
};

function percentOf(fraction: number) {
  return Math.round(clamp(fraction, 0, 1) * 100);
}
