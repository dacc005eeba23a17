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
  choice,
  draftFields,
  integerValue,
  modeValue,
  numberValue,
  stringValue,
  supported,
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
  const modelId = supported(fields.modelId, "modelId", TONE_MODEL_IDS);
  const type = supported(fields.type, "type", TONE_GENERATION_TYPES);
  const rules = toneTypeDefinition(type);
  return {
    mode,
    type,
    modelId: choice(
      modelId,
      rules.compatibleModelIds,
      "type is not supported by the selected model.",
    ),
    musicalKey: supported(fields.musicalKey, "musicalKey", MUSICAL_KEYS),
    openingStyle: supported(fields.openingStyle, "openingStyle", rules.allowedOpeningStyles),
    endingStyle: supported(fields.endingStyle, "endingStyle", rules.allowedEndingStyles),
    prompt: stringValue(fields.prompt, "prompt"),
    durationSeconds: numberValue(
      fields.durationSeconds,
      "durationSeconds",
      rules.minDurationSeconds,
      rules.maxDurationSeconds,
    ),
    tempoBpm: integerValue(fields.tempoBpm, "tempoBpm", MIN_TEMPO_BPM, MAX_TEMPO_BPM),
    advanced: advancedTexts(LABEL, fields.advanced, MUSIC_ADVANCED_FIELDS),
  };
}
