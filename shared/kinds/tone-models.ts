import { musicModelParameters } from "./model-parameters";
import {
  isToneTypeSupportedByModel,
  routeToneModelForType,
  TONE_GENERATION_TYPES,
  TONE_TYPE_OPTIONS,
  type ToneModelId,
  toneTypeDefinition,
} from "./tone-types";

const DEFAULT_TONE_SECONDS = toneTypeDefinition(defaultToneType()).defaultDurationSeconds;

export const TONE_TYPE_FILTER_OPTIONS = [
  { id: "all", label: "All" },
  ...TONE_GENERATION_TYPES.map((id) => ({ id, label: toneTypeDefinition(id).pluralLabel })),
];

export function defaultToneType() {
  return TONE_GENERATION_TYPES[0];
}

/** A tone's type narrows these bounds further. */
export function toneModelParameters(modelId: ToneModelId) {
  return musicModelParameters(modelId, DEFAULT_TONE_SECONDS);
}

export function preferredToneModel(offeredIds: readonly string[]) {
  return routeToneModelForType(defaultToneType(), offeredIds);
}

export function toneTypeOptionsForModel(modelId: string) {
  return TONE_TYPE_OPTIONS.filter(({ id }) => isToneTypeSupportedByModel(id, modelId));
}

export function toneTypeMatchesFilter(label: string, type: string | null) {
  const id = TONE_TYPE_FILTER_OPTIONS.find((filter) => filter.label === label)?.id;
  return id === "all" || id === type;
}
