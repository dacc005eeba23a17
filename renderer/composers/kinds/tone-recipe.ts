import {
  clampSecondsExact,
  clampTempo,
  DEFAULT_TEMPO_BPM,
  type ModelParameters,
} from "../../../shared/kinds/model-parameters";
import { defaultToneType, toneModelParameters } from "../../../shared/kinds/tone-models";
import {
  compatibleToneTypeForModel,
  type ToneGenerationType,
  type ToneModelId,
  toneTypeDefinition,
} from "../../../shared/kinds/tone-types";
import type { Recipe } from "../composer-kind";
import type { Draft } from "../drafts";

type ToneRecipe = Recipe<"tone">;

const FIRST_TYPE = toneTypeDefinition(defaultToneType());

export const DEFAULT_TONE_SETTINGS = {
  type: FIRST_TYPE.id,
  durationSeconds: FIRST_TYPE.defaultDurationSeconds,
  tempoBpm: DEFAULT_TEMPO_BPM,
  openingStyle: FIRST_TYPE.defaultOpeningStyle,
  endingStyle: FIRST_TYPE.defaultEndingStyle,
};

/** What a draft, a stored recipe and a request all say in the same words. */
export function toneSettingsOf(source: Omit<Draft<"tone">, "prompt" | "advanced">) {
  const { modelId, type, durationSeconds, tempoBpm, musicalKey } = source;
  const { openingStyle, endingStyle, mode } = source;
  return { modelId, type, durationSeconds, tempoBpm, musicalKey, openingStyle, endingStyle, mode };
}

export function withToneModel(recipe: ToneRecipe, modelId: ToneModelId): ToneRecipe {
  const model = toneModelParameters(modelId);
  const clamped = {
    ...recipe,
    modelId,
    durationSeconds: clampSecondsExact(recipe.durationSeconds, model),
    tempoBpm: clampTempo(recipe.tempoBpm, model),
  };
  const type = compatibleToneTypeForModel(modelId, recipe.type);
  return type === recipe.type ? clamped : withToneType(clamped, type);
}

/** What the new type allows stays. The rest takes that type's defaults. */
export function withToneType(recipe: ToneRecipe, typeId: ToneGenerationType): ToneRecipe {
  const type = toneTypeDefinition(typeId);
  const { durationSeconds: seconds, openingStyle: opening, endingStyle: ending } = recipe;
  const fits = seconds >= type.minDurationSeconds && seconds <= type.maxDurationSeconds;
  return {
    ...recipe,
    type: typeId,
    durationSeconds: fits ? seconds : type.defaultDurationSeconds,
    openingStyle: type.allowedOpeningStyles.includes(opening) ? opening : type.defaultOpeningStyle,
    endingStyle: type.allowedEndingStyles.includes(ending) ? ending : type.defaultEndingStyle,
  };
}

/** The lengths that both the model and the type allow. */
export function toneBounds(modelId: ToneModelId, typeId: ToneGenerationType): ModelParameters {
  const model = toneModelParameters(modelId);
  const type = toneTypeDefinition(typeId);
  return {
    ...model,
    minSeconds: Math.max(model.minSeconds, type.minDurationSeconds),
    maxSeconds: Math.min(model.maxSeconds, type.maxDurationSeconds),
  };
}
