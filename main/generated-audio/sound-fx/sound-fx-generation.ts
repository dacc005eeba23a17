import { memberOf, onlyFields } from "../../../shared/fields";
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
import { playbackIntentLabel } from "../../../shared/kinds/playback-intents";
import { compilePrompt, productionSections } from "../compiled-prompt";
import {
  boundedText,
  durationBetween,
  generationMode,
  normalizePrompt,
  playbackIntent,
  refuseAdvancedFields,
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
    "style",
    input.style,
    SOUND_FX_STYLES,
    "must be 'auto', 'natural', 'cinematic', or 'designed'",
  );
  onlyFields(`${SOUND_FX_TEXTS.noun} request`, input, [
    ...COMMON_FIELDS,
    ...SOUND_FX_ADVANCED_FIELDS,
  ]);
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
    Playback: playbackIntentLabel(recipe.playbackIntent),
    Prompt: normalizePrompt(userPrompt),
    Style: soundFxStyleLabel(recipe.style),
    ...productionSections(recipe),
  });
}

export function soundFxModelId(value: unknown) {
  return memberOf(
    "modelId",
    value,
    SOUND_FX_MODEL_IDS,
    "must identify a supported Stable Audio Sound FX model",
  );
}
