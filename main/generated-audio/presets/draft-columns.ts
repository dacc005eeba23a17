import {
  MUSIC_ADVANCED_FIELDS,
  type MusicDraft,
} from "../../../shared/kinds/generated-audio-presets";
import type { samplePresets, tonePresets } from "../../db/schema";

/** `advanced.recordingMedium` is kept in `advancedRecordingMedium`, and so on. */
type AdvancedColumns<Field extends string> = Record<`advanced${Capitalize<Field>}`, string>;

export function advancedColumns<Field extends string>(advanced: Record<Field, string>) {
  const columns = Object.entries(advanced).map(([field, text]) => [columnOf(field), text]);
  return Object.fromEntries(columns) as AdvancedColumns<Field>;
}

export function advancedFromRow<Field extends string>(
  fields: readonly Field[],
  row: NoInfer<AdvancedColumns<Field>>,
) {
  const texts = fields.map((field) => [field, row[columnOf(field)]]);
  return Object.fromEntries(texts) as Record<Field, string>;
}

/** What samples and tones store alike. */
export function musicColumns({
  prompt,
  mode,
  durationSeconds,
  tempoBpm,
  musicalKey,
  advanced,
}: MusicDraft) {
  return {
    prompt,
    generationMode: mode,
    durationSeconds,
    tempoBpm,
    musicalKey,
    ...advancedColumns(advanced),
  };
}

export function musicFromRow(
  row: (typeof samplePresets | typeof tonePresets)["$inferSelect"],
): MusicDraft {
  const { prompt, generationMode: mode, durationSeconds, tempoBpm, musicalKey } = row;
  const advanced = advancedFromRow(MUSIC_ADVANCED_FIELDS, row);
  return { prompt, mode, durationSeconds, tempoBpm, musicalKey, advanced };
}

function columnOf<Field extends string>(field: Field) {
  return `advanced${field.charAt(0).toUpperCase()}${field.slice(1)}` as `advanced${Capitalize<Field>}`;
}
