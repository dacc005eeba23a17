import { MAX_SEED_TEXT_LENGTH } from "../../../shared/kinds/generated-audio-presets";
import {
  MAX_SEED,
  MAX_TEMPO_BPM,
  MIN_TEMPO_BPM,
} from "../../../shared/kinds/generated-audio-recipes";
import type { SongModelId } from "../../../shared/kinds/song-models";
import {
  byRecipeField,
  MAX_SONG_SECONDS,
  MIN_SONG_SECONDS,
  SONG_LENGTH_IDS,
  SONG_RECIPE_FIELDS,
  SONG_TEMPO_CHOICES,
  type SongPresetDraft,
  type SongRecipeField,
  SURPRISE,
} from "../../../shared/kinds/song-recipes";
import { isLyriaModelId, parseLyriaGenerationSettings } from "../../../shared/lyria";
import { MUSICAL_KEYS, type MusicalKey } from "../../../shared/musical-keys";
import { songPresets } from "../../db/schema";
import { generatedAudioOwner } from "../generated-audio-owner";
import { LYRIA_SETTING_NAMES, lyriaSettingsOf } from "../lyria-takes";
import { advancedColumns, advancedFromRow } from "../presets/draft-columns";
import {
  draftChecks,
  draftFields,
  draftText,
  invalidPreset,
  modeValue,
} from "../presets/draft-fields";
import { createPresetStore } from "../presets/generated-audio-presets";
import { fittingSubgenres } from "./catalog/catalog-records";
import { SONG_CATALOG_VERSION, SONG_GENRES, SONG_MOODS, SONG_STYLES } from "./catalog/song-catalog";
import { fillColumns, fillsFromRow } from "./song-columns";
import { songModelId } from "./song-recipe";

const LABEL = generatedAudioOwner("song").label;
const FIELDS = [
  ...["direction", "mode", "modelId", "catalogVersion", "advanced", "fills"],
  ...["genreId", "subgenreId", "styleId", "moodId", "tempo", "musicalKey", "length"],
  ...LYRIA_SETTING_NAMES,
];
const ADVANCED_FIELDS = [...new Set<SongRecipeField>(["duration", ...SONG_RECIPE_FIELDS])];

export const songPresetStore = createPresetStore({
  label: LABEL,
  table: songPresets,
  parseDraft: songPresetDraft,
  toColumns: (draft) => ({
    direction: draft.direction,
    generationMode: draft.mode,
    modelId: draft.modelId,
    catalogVersion: draft.catalogVersion,
    simpleGenreId: draft.genreId,
    simpleSubgenreId: draft.subgenreId,
    simpleStyleId: draft.styleId,
    simpleMoodId: draft.moodId,
    simpleTempoChoice: draft.tempo,
    musicalKeyChoice: draft.musicalKey,
    simpleLengthId: draft.length,
    ...advancedColumns(draft.advanced),
    advancedMusicalKey: draft.advanced.musicalKey as MusicalKey | "",
    ...fillColumns(draft.fills),
    // A draft of another model has no such settings, and so takes the neutral defaults.
    ...parseLyriaGenerationSettings(draft),
  }),
  fromRow: (row) => ({
    direction: row.direction,
    mode: row.generationMode,
    modelId: row.modelId as SongModelId,
    ...(isLyriaModelId(row.modelId) && lyriaSettingsOf(row)),
    catalogVersion: row.catalogVersion,
    genreId: row.simpleGenreId,
    subgenreId: row.simpleSubgenreId,
    styleId: row.simpleStyleId,
    moodId: row.simpleMoodId,
    tempo: row.simpleTempoChoice,
    musicalKey: row.musicalKeyChoice,
    length: row.simpleLengthId,
    advanced: advancedFromRow(ADVANCED_FIELDS, row),
    fills: fillsFromRow(row),
  }),
});

/** The order of the checks decides which message a draft with several faults gets. */
function songPresetDraft(value: unknown): SongPresetDraft {
  const fields = draftFields(LABEL, value, FIELDS);
  const mode = modeValue(fields.mode);
  if (fields.catalogVersion !== SONG_CATALOG_VERSION) {
    throw invalidPreset("Song preset catalog version is not current.");
  }
  return {
    mode,
    catalogVersion: SONG_CATALOG_VERSION,
    ...catalogChoices(fields),
    tempo: draftChecks.memberOf("tempo", fields.tempo, SONG_TEMPO_CHOICES),
    length: draftChecks.memberOf("length", fields.length, SONG_LENGTH_IDS),
    musicalKey: draftChecks.memberOf("musicalKey", fields.musicalKey, [SURPRISE, ...MUSICAL_KEYS]),
    ...(isLyriaModelId(fields.modelId) && parseLyriaGenerationSettings(fields)),
    direction: draftText("direction", fields.direction),
    modelId: songModelId(fields.modelId),
    advanced: songAdvanced(fields.advanced),
    fills: songFills(fields.fills),
  };
}

function catalogChoices(fields: Record<string, unknown>) {
  const choice = (field: string, choices: { id: string }[], rule?: string) =>
    draftChecks.memberOf(field, fields[field], [SURPRISE, ...choices.map(({ id }) => id)], rule);
  const genreId = choice("genreId", SONG_GENRES);
  const genre = SONG_GENRES.find(({ id }) => id === genreId);
  const choices = {
    genreId,
    subgenreId: choice(
      "subgenreId",
      genre?.subgenres ?? [],
      "is not supported for the selected genre",
    ),
    styleId: choice("styleId", SONG_STYLES),
    moodId: choice("moodId", SONG_MOODS),
  };
  if (
    !(genre ? [genre] : SONG_GENRES).some(
      (candidate) => fittingSubgenres(candidate, choices).length > 0,
    )
  ) {
    throw invalidPreset("Song genre, subgenre, and style choices are incompatible.");
  }
  return choices;
}

function songAdvanced(value: unknown) {
  const given = settings("advanced", value);
  const isNumeric = (field: string) => ["duration", "tempo", "seed"].includes(field);
  const texts = Object.fromEntries(
    ADVANCED_FIELDS.map((field) => [
      field,
      draftText(
        `advanced.${field}`,
        given[field],
        isNumeric(field) ? MAX_SEED_TEXT_LENGTH : undefined,
      ),
    ]),
  ) as SongPresetDraft["advanced"];

  draftChecks.memberOf("advanced.musicalKey", texts.musicalKey, ["", ...MUSICAL_KEYS]);
  const seconds = Number(texts.duration);
  if (texts.duration.trim() && !(seconds >= MIN_SONG_SECONDS && seconds <= MAX_SONG_SECONDS)) {
    throw invalidPreset(
      `advanced.duration must be a number between ${MIN_SONG_SECONDS} and ${MAX_SONG_SECONDS}.`,
    );
  }
  if (texts.tempo.trim()) {
    draftChecks.integerBetween("advanced.tempo", Number(texts.tempo), MIN_TEMPO_BPM, MAX_TEMPO_BPM);
  }
  if (texts.seed.trim())
    draftChecks.integerBetween("advanced.seed", Number(texts.seed), 0, MAX_SEED);
  return texts;
}

function songFills(value: unknown) {
  const given = settings("Qwen fill", value);
  return byRecipeField((field) => draftChecks.requireBoolean(`fills.${field}`, given[field]));
}

function settings(name: string, value: unknown) {
  const label = `${LABEL} preset ${name} setting`;
  return draftChecks.onlyFields(
    label,
    draftChecks.requireRecord(`${label}s`, value),
    SONG_RECIPE_FIELDS,
  );
}
