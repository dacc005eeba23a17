import {
  MUSIC_ADVANCED_FIELDS,
  type SamplePresetDraft,
} from "../../../shared/kinds/generated-audio-presets";
import {
  MAX_TEMPO_BPM,
  MIN_DURATION_SECONDS,
  MIN_TEMPO_BPM,
  MODEL_MAX_SECONDS,
  SAMPLE_GENERATION_TYPES,
  SAMPLE_MODEL_IDS,
  type SampleModelId,
} from "../../../shared/kinds/generated-audio-recipes";
import { isLyriaModelId, parseLyriaGenerationSettings } from "../../../shared/lyria";
import { MUSICAL_KEYS } from "../../../shared/musical-keys";
import { samplePresets } from "../../db/schema";
import { generatedAudioOwner } from "../generated-audio-owner";
import { LYRIA_SETTING_NAMES, lyriaSettingsOf } from "../lyria-takes";
import { musicColumns, musicFromRow } from "../presets/draft-columns";
import {
  advancedTexts,
  draftChecks,
  draftFields,
  draftInteger,
  draftText,
  modeValue,
  playbackIntentValue,
} from "../presets/draft-fields";
import { createPresetStore } from "../presets/generated-audio-presets";

const LABEL = generatedAudioOwner("sample").label;
const FIELDS = [
  ...["prompt", "mode", "modelId", "type", "durationSeconds", "tempoBpm", "musicalKey"],
  ...["playbackIntent", "advanced"],
  ...LYRIA_SETTING_NAMES,
];

export const samplePresetStore = createPresetStore({
  label: LABEL,
  table: samplePresets,
  parseDraft: samplePresetDraft,
  toColumns: (draft) => ({
    ...musicColumns(draft),
    modelId: draft.modelId,
    generationType: draft.type,
    playbackIntent: draft.playbackIntent,
    // A draft of another model has no such settings, and so takes the neutral defaults.
    ...parseLyriaGenerationSettings(draft),
  }),
  fromRow: (row) => ({
    ...musicFromRow(row),
    modelId: row.modelId as SampleModelId,
    type: row.generationType,
    playbackIntent: row.playbackIntent,
    ...(isLyriaModelId(row.modelId) && lyriaSettingsOf(row)),
  }),
});

/** The order of the checks decides which message a draft with several faults gets. */
export function samplePresetDraft(value: unknown): SamplePresetDraft {
  const fields = draftFields(LABEL, value, FIELDS);
  const mode = modeValue(fields.mode);
  const modelId = draftChecks.memberOf("modelId", fields.modelId, SAMPLE_MODEL_IDS);
  return {
    mode,
    modelId,
    type: draftChecks.memberOf("type", fields.type, SAMPLE_GENERATION_TYPES),
    musicalKey: draftChecks.memberOf("musicalKey", fields.musicalKey, MUSICAL_KEYS),
    playbackIntent: playbackIntentValue(fields.playbackIntent),
    durationSeconds: draftChecks.numberBetween(
      "durationSeconds",
      fields.durationSeconds,
      MIN_DURATION_SECONDS,
      MODEL_MAX_SECONDS[modelId],
    ),
    ...(isLyriaModelId(modelId) && parseLyriaGenerationSettings(fields)),
    prompt: draftText("prompt", fields.prompt),
    tempoBpm: draftInteger("tempoBpm", fields.tempoBpm, MIN_TEMPO_BPM, MAX_TEMPO_BPM),
    advanced: advancedTexts(LABEL, fields.advanced, MUSIC_ADVANCED_FIELDS),
  };
}
