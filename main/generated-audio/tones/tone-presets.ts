import {
  MUSIC_ADVANCED_FIELDS,
  type TonePresetDraft,
} from "../../../shared/kinds/generated-audio-presets";
import { MAX_TEMPO_BPM, MIN_TEMPO_BPM } from "../../../shared/kinds/generated-audio-recipes";
import {
  TONE_GENERATION_TYPES,
  TONE_MODEL_IDS,
  type ToneModelId,
  toneTypeDefinition,
} from "../../../shared/kinds/tone-types";
import { MUSICAL_KEYS } from "../../../shared/musical-keys";
import { tonePresets } from "../../db/schema";
import { generatedAudioOwner } from "../generated-audio-owner";
import { musicColumns, musicFromRow } from "../presets/draft-columns";
import {
  advancedTexts,
  draftChecks,
  draftFields,
  draftInteger,
  draftText,
  modeValue,
} from "../presets/draft-fields";
import { createPresetStore } from "../presets/generated-audio-presets";
import { tonePlaybackIntent } from "./tone-generation";

const LABEL = generatedAudioOwner("tone").label;
const FIELDS = [
  ...["prompt", "mode", "modelId", "type", "durationSeconds", "tempoBpm", "musicalKey"],
  ...["openingStyle", "endingStyle", "advanced"],
];

export const tonePresetStore = createPresetStore({
  label: LABEL,
  table: tonePresets,
  parseDraft: tonePresetDraft,
  toColumns: (draft) => ({
    ...musicColumns(draft),
    modelId: draft.modelId,
    generationType: draft.type,
    openingStyle: draft.openingStyle,
    endingStyle: draft.endingStyle,
    playbackIntent: tonePlaybackIntent(draft.endingStyle),
  }),
  fromRow: (row) => ({
    ...musicFromRow(row),
    modelId: row.modelId as ToneModelId,
    type: row.generationType,
    openingStyle: row.openingStyle,
    endingStyle: row.endingStyle,
  }),
});

/** The order of the checks decides which message a draft with several faults gets. */
export function tonePresetDraft(value: unknown): TonePresetDraft {
  const fields = draftFields(LABEL, value, FIELDS);
  const mode = modeValue(fields.mode);
  const modelId = draftChecks.memberOf("modelId", fields.modelId, TONE_MODEL_IDS);
  const type = draftChecks.memberOf("type", fields.type, TONE_GENERATION_TYPES);
  const rules = toneTypeDefinition(type);
  return {
    mode,
    type,
    modelId: draftChecks.memberOf(
      "type",
      modelId,
      rules.compatibleModelIds,
      "is not supported by the selected model",
    ),
    musicalKey: draftChecks.memberOf("musicalKey", fields.musicalKey, MUSICAL_KEYS),
    openingStyle: draftChecks.memberOf(
      "openingStyle",
      fields.openingStyle,
      rules.allowedOpeningStyles,
    ),
    endingStyle: draftChecks.memberOf("endingStyle", fields.endingStyle, rules.allowedEndingStyles),
    prompt: draftText("prompt", fields.prompt),
    durationSeconds: draftChecks.numberBetween(
      "durationSeconds",
      fields.durationSeconds,
      rules.minDurationSeconds,
      rules.maxDurationSeconds,
    ),
    tempoBpm: draftInteger("tempoBpm", fields.tempoBpm, MIN_TEMPO_BPM, MAX_TEMPO_BPM),
    advanced: advancedTexts(LABEL, fields.advanced, MUSIC_ADVANCED_FIELDS),
  };
}
