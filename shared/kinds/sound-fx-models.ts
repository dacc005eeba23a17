import { STABILITY_MODEL_ID, STABILITY_MODEL_LABEL } from "../cloud-generation";
import { isOneOf } from "../guards";
import {
  SOUND_FX_MODEL_IDS,
  SOUND_FX_STYLES,
  type SoundFxModelId,
  type SoundFxStyle,
  soundFxStyleLabel,
} from "./generated-audio-recipes";
import { modelParameters } from "./model-parameters";

export const DEFAULT_SOUND_FX_SECONDS = 12;
export const DEFAULT_SOUND_FX_STYLE: SoundFxStyle = "auto";

export const SOUND_FX_STYLE_OPTIONS = SOUND_FX_STYLES.map((id) => ({
  id,
  label: soundFxStyleLabel(id) ?? "Random Style",
}));

export function isSoundFxModelId(value: unknown): value is SoundFxModelId {
  return isOneOf(value, SOUND_FX_MODEL_IDS);
}

export function isSoundFxStyle(value: unknown): value is SoundFxStyle {
  return isOneOf(value, SOUND_FX_STYLES);
}

export function soundFxModelSpec(modelId: SoundFxModelId) {
  return modelParameters(modelId, MODEL_LABELS[modelId], DEFAULT_SOUND_FX_SECONDS);
}

export function soundFxStyleOptionLabel(style: string) {
  return SOUND_FX_STYLE_OPTIONS.find(({ id }) => id === style)?.label ?? style;
}

/** The models stand in their list in the order of preference. */
export function preferredSoundFxModel(availableIds: readonly string[]) {
  return SOUND_FX_MODEL_IDS.find((id) => availableIds.includes(id)) ?? null;
}

const MODEL_LABELS = {
  "stable-audio-3-small-sfx": "Stable Audio SFX (S)",
  "stable-audio-3-medium": "Stable Audio 3 (M) · Sound FX mode",
  [STABILITY_MODEL_ID]: STABILITY_MODEL_LABEL,
};
