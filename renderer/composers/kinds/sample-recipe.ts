import { MUSIC_ADVANCED_FIELDS } from "../../../shared/kinds/generated-audio-presets";
import type {
  PlaybackIntent,
  SampleGenerationType,
  SampleModelId,
  SampleWorkflowInput,
} from "../../../shared/kinds/generated-audio-recipes";
import {
  loopSecondsAfterTempoChange,
  sampleSecondsForIntent,
} from "../../../shared/kinds/loop-lengths";
import {
  clampSecondsExact,
  clampTempo,
  DEFAULT_TEMPO_BPM,
} from "../../../shared/kinds/model-parameters";
import { DEFAULT_SAMPLE_SECONDS, sampleModelParameters } from "../../../shared/kinds/sample-models";
import { isLyriaModelId, LYRIA_SONG_MODEL_ID } from "../../../shared/lyria";
import type { Recipe } from "../composer-kind";
import type { Draft } from "../drafts";
import { lyriaSettingsOf } from "../lyria-settings";
import { advancedRequest, emptyAdvanced } from "./advanced-fields";

type SampleRecipe = Recipe<"sample">;
type SampleDraft = Draft<"sample">;

export const DEFAULT_SAMPLE_RECIPE: SampleRecipe = {
  mode: "simple",
  modelId: null,
  type: "music",
  durationSeconds: DEFAULT_SAMPLE_SECONDS,
  tempoBpm: DEFAULT_TEMPO_BPM,
  musicalKey: "C major",
  playbackIntent: "loop",
  advanced: emptyAdvanced(MUSIC_ADVANCED_FIELDS),
  ...lyriaSettingsOf(),
};

/** Only the fields that a recipe has: a draft from the history may carry others. */
export function sampleRecipeFrom(source: Omit<SampleDraft, "prompt">): SampleRecipe {
  const { mode, modelId, type, durationSeconds, tempoBpm, musicalKey, playbackIntent } = source;
  return {
    ...{ mode, modelId, type, durationSeconds, tempoBpm, musicalKey, playbackIntent },
    advanced: source.advanced,
    ...lyriaSettingsOf(source),
  };
}

export function withSampleModel(recipe: SampleRecipe, modelId: SampleModelId): SampleRecipe {
  const model = sampleModelParameters(modelId);
  return {
    ...recipe,
    modelId,
    durationSeconds: clampSecondsExact(recipe.durationSeconds, model),
    tempoBpm: clampTempo(recipe.tempoBpm, model),
  };
}

/** Band or Solo in the wide form, which has no model row: the choice starts a loop on `modelId`. */
export function withSampleType(
  recipe: SampleRecipe,
  type: SampleGenerationType,
  modelId: SampleModelId,
) {
  const { tempoBpm } = withSampleModel(recipe, modelId);
  return { ...withIntent(recipe, "loop", modelId), type, modelId, tempoBpm };
}

export function withPlaybackIntent(recipe: SampleRecipe, intent: PlaybackIntent) {
  if (intent === recipe.playbackIntent || !recipe.modelId) return recipe;
  return withIntent(recipe, intent, recipe.modelId);
}

export function withTempo(recipe: SampleRecipe, tempoBpm: number): SampleRecipe {
  if (!recipe.modelId) return { ...recipe, tempoBpm };
  const durationSeconds = loopSecondsAfterTempoChange({
    seconds: recipe.durationSeconds,
    playbackIntent: recipe.playbackIntent,
    fromTempoBpm: recipe.tempoBpm,
    toTempoBpm: tempoBpm,
    params: sampleModelParameters(recipe.modelId),
  });
  return { ...recipe, tempoBpm, durationSeconds };
}

/** The Lyria settings stay with a Lyria model, and the target length with the one that has it. */
export function narrowSampleDraft(draft: SampleDraft): SampleDraft {
  if (draft.modelId === LYRIA_SONG_MODEL_ID) return draft;
  if (isLyriaModelId(draft.modelId)) return { ...draft, targetDurationSeconds: null };
  const { targetDurationSeconds, vocalArrangement, lyricsMode, lyricsText, ...rest } = draft;
  return rest;
}

export function buildSampleGenerationRequest(draft: SampleDraft): SampleWorkflowInput {
  const { modelId, prompt, type, durationSeconds, tempoBpm, musicalKey, playbackIntent } = draft;
  const isLyria = isLyriaModelId(modelId);
  return {
    modelId,
    prompt,
    type,
    ...(isLyria ? lyriaSettingsOf(narrowSampleDraft(draft)) : { durationSeconds }),
    tempoBpm,
    musicalKey,
    playbackIntent,
    mode: draft.mode,
    ...advancedRequest(
      MUSIC_ADVANCED_FIELDS.filter((field) => !(isLyria && field === "seed")),
      draft,
    ),
  };
}

function withIntent(recipe: SampleRecipe, playbackIntent: PlaybackIntent, modelId: SampleModelId) {
  const durationSeconds = sampleSecondsForIntent({
    seconds: recipe.durationSeconds,
    playbackIntent,
    tempoBpm: recipe.tempoBpm,
    params: sampleModelParameters(modelId),
  });
  return { ...recipe, playbackIntent, durationSeconds };
}
