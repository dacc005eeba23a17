import { errorMessage } from "../../../shared/errors";
import {
  SOUND_FX_ADVANCED_FIELDS,
  type SoundFxPresetDraft,
} from "../../../shared/kinds/generated-audio-presets";
import {
  MIN_DURATION_SECONDS,
  MODEL_MAX_SECONDS,
  SOUND_FX_MODEL_IDS,
  SOUND_FX_STYLES,
  type SoundFxModelId,
} from "../../../shared/kinds/generated-audio-recipes";
import { soundFxPresets } from "../../db/schema";
import { generatedAudioOwner } from "../generated-audio-owner";
import { advancedColumns, advancedFromRow } from "../presets/draft-columns";
import {
  advancedTexts,
  draftChecks,
  draftFields,
  draftText,
  invalidPreset,
  modeValue,
  playbackIntentValue,
} from "../presets/draft-fields";
import { createPresetStore } from "../presets/generated-audio-presets";
import { normalizePrompt } from "../recipe-fields";
import { resolveSoundFxRecipe } from "./sound-fx-generation";

const LABEL = generatedAudioOwner("sound-fx").label;
const FIELDS = [
  "prompt",
  "mode",
  "modelId",
  "durationSeconds",
  "playbackIntent",
  "style",
  "advanced",
];

export const soundFxPresetStore = createPresetStore({
  label: LABEL,
  table: soundFxPresets,
  parseDraft: soundFxPresetDraft,
  toColumns: ({ mode, advanced, ...fields }) => ({
    ...fields,
    generationMode: mode,
    ...advancedColumns(advanced),
  }),
  fromRow: (row) => ({
    prompt: row.prompt,
    mode: row.generationMode,
    modelId: row.modelId as SoundFxModelId,
    durationSeconds: row.durationSeconds,
    playbackIntent: row.playbackIntent,
    style: row.style,
    advanced: advancedFromRow(SOUND_FX_ADVANCED_FIELDS, row),
  }),
});

/** The order of the checks decides which message a draft with several faults gets. */
export function soundFxPresetDraft(value: unknown): SoundFxPresetDraft {
  const fields = draftFields(LABEL, value, FIELDS);
  const mode = modeValue(fields.mode);
  const modelId = draftChecks.memberOf(
    "modelId",
    fields.modelId,
    SOUND_FX_MODEL_IDS,
    "is not supported for Sound FX",
  );
  const draft = {
    mode,
    modelId,
    playbackIntent: playbackIntentValue(fields.playbackIntent),
    style: draftChecks.memberOf(
      "style",
      fields.style,
      SOUND_FX_STYLES,
      "is not supported for Sound FX",
    ),
    prompt: draftText("prompt", fields.prompt),
    durationSeconds: draftChecks.numberBetween(
      "durationSeconds",
      fields.durationSeconds,
      MIN_DURATION_SECONDS,
      MODEL_MAX_SECONDS[modelId],
    ),
    advanced: advancedTexts(LABEL, fields.advanced, SOUND_FX_ADVANCED_FIELDS),
  };
  assertCanBeGenerated(draft);
  return draft;
}

/** A dry run by the rules of the advanced mode, so that what is saved can later be generated. */
function assertCanBeGenerated({ advanced, ...draft }: SoundFxPresetDraft) {
  try {
    if (draft.prompt.trim() !== "") normalizePrompt(draft.prompt);
    resolveSoundFxRecipe(
      { ...draft, ...advanced, mode: "advanced", seed: Number(advanced.seed) },
      0,
    );
  } catch (error) {
    throw invalidPreset(errorMessage(error, "Sound FX preset is invalid."));
  }
}
