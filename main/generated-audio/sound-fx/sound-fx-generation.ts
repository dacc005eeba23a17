import { SOUND_FX_ADVANCED_FIELDS } from "../../../shared/kinds/generated-audio-presets";
import {
  MIN_DURATION_SECONDS,
  MODEL_MAX_SECONDS,
  SOUND_FX_MODEL_IDS,
  SOUND_FX_STYLES,
  type SoundFxRecipe,
  type SoundFxWorkflowInput,
  soundFxStyleLabel,
} from "../../../shared/kinds/generated-audio-recipes";
import { compilePrompt, PLAYBACK_LABELS, productionSections } from "../compiled-prompt";
import {
  boundedText,
  durationBetween,
  generationMode,
  memberOf,
  normalizePrompt,
  playbackIntent,
  refuseAdvancedFields,
  refuseUnknownFields,
  resolveProduction,
  type Unchecked,
} from "../recipe-fields";
import { SOUND_FX_TEXTS } from "./sound-fx-texts";

const COMMON_FIELDS = ["mode", "modelId", "prompt", "durationSeconds", "playbackIntent", "style"];

export function resolveSoundFxRecipe(
  input: Unchecked<SoundFxWorkflowInput>,
  fallbackSeed: number,
): SoundFxRecipe {
  const mode = generationMode(input.mode);
  const modelId = soundFxModelId(input.modelId);
  const intent = playbackIntent(input.playbackIntent);
  const style = memberOf(
    input.style,
    SOUND_FX_STYLES,
    "style must be 'auto', 'natural', 'cinematic', or 'designed'",
  );
  refuseUnknownFields(SOUND_FX_TEXTS.noun, input, [...COMMON_FIELDS, ...SOUND_FX_ADVANCED_FIELDS]);
  refuseAdvancedFields(input, SOUND_FX_ADVANCED_FIELDS);
  return {
    mode,
    modelId,
    durationSeconds: durationBetween(
      input.durationSeconds,
      MIN_DURATION_SECONDS,
      MODEL_MAX_SECONDS[modelId],
    ),
    style,
    mood: boundedText("mood", input.mood),
    ...resolveProduction(input, fallbackSeed),
    playbackIntent: intent,
  };
}

export function compileSoundFxPrompt(userPrompt: string, recipe: SoundFxRecipe) {
  return compilePrompt(SOUND_FX_TEXTS.noun, {
    TrackType: "SFX",
    Playback: PLAYBACK_LABELS[recipe.playbackIntent],
    Prompt: normalizePrompt(userPrompt),
    Style: soundFxStyleLabel(recipe.style),
    ...productionSections(recipe),
  });
}

export function soundFxModelId(value: unknown) {
  return memberOf(
    value,
    SOUND_FX_MODEL_IDS,
    "modelId must identify a supported Stable Audio Sound FX model",
  );
}
