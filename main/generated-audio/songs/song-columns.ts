import {
  byRecipeField,
  SONG_RECIPE_FIELDS,
  type SongFieldSource,
  type SongFills,
  type SongRecipe,
  type SongRecipeField,
  type SongTempoId,
  type StoredSongRecipe,
} from "../../../shared/kinds/song-recipes";
import type { songVariations } from "../../db/schema";
import { lyriaSettingsOf } from "../lyria-takes";

type SongRow = typeof songVariations.$inferSelect;

type FillColumn = `qwenFill${Capitalize<SongRecipeField>}`;
type SourceColumn = `${SongRecipeField}Source`;

export function recipeColumns({ mode, sources, qwenFill, ...sameName }: SongRecipe) {
  const sourceColumns = SONG_RECIPE_FIELDS.map((field) => [`${field}Source`, sources[field]]);
  return {
    generationMode: mode,
    ...sameName,
    ...(Object.fromEntries(sourceColumns) as Record<SourceColumn, SongFieldSource>),
    ...fillColumns(qwenFill),
  };
}

export function recipeFromRow(row: SongRow): StoredSongRecipe {
  return {
    mode: row.generationMode,
    catalogVersion: row.catalogVersion,
    format: row.format,
    genre: row.genre,
    subgenre: row.subgenre,
    style: row.style,
    mood: row.mood,
    tempoChoice: row.tempoChoice as SongTempoId | null,
    tempoBpm: row.tempoBpm,
    musicalKey: row.musicalKey,
    instruments: row.instruments,
    production: row.production,
    recordingMedium: row.recordingMedium,
    effects: row.effects,
    durationSeconds: row.durationSeconds,
    seed: row.seed,
    sources: byRecipeField((field) => row[`${field}Source`]),
    qwenFill: fillsFromRow(row),
    ...lyriaSettingsOf(row),
  };
}

/** Variations and presets keep their fills alike. */
export function fillColumns(fills: SongFills) {
  const columns = SONG_RECIPE_FIELDS.map((field) => [fillColumn(field), fills[field]]);
  return Object.fromEntries(columns) as Record<FillColumn, boolean>;
}

export function fillsFromRow(row: Record<FillColumn, boolean>): SongFills {
  return byRecipeField((field) => row[fillColumn(field)]);
}

function fillColumn(field: SongRecipeField) {
  return `qwenFill${field.charAt(0).toUpperCase()}${field.slice(1)}` as FillColumn;
}
