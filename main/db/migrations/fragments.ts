// SQL that several migrations say alike. It is part of their checksums, and so as frozen as they
// are: add to this file, never change it. For the same reason no migration reads a list of keys or
// models from the rest of the application.
//
// A CHECK that yields NULL passes, so a rule that requires a value says so itself.

export const MUSICAL_KEYS = `
  'C major', 'D♭ major', 'D major', 'E♭ major', 'E major', 'F major',
  'F♯ major', 'G major', 'A♭ major', 'A major', 'B♭ major', 'B major',
  'C minor', 'C♯ minor', 'D minor', 'E♭ minor', 'E minor', 'F minor',
  'F♯ minor', 'G minor', 'G♯ minor', 'A minor', 'B♭ minor', 'B minor'`;

export const IS_LYRIA_MODEL = "model_id IN ('lyria-3-clip-preview', 'lyria-3.5')";

export const SHA_256_PATTERN = "'^[0-9a-f]{64}$'";

export const TIMESTAMPS = `
  created_at TIMESTAMPTZ NOT NULL DEFAULT now(),
  updated_at TIMESTAMPTZ NOT NULL DEFAULT now()`;

export const PROJECT_COLUMNS = `
  id UUID PRIMARY KEY,
  title TEXT NOT NULL CHECK (char_length(title) BETWEEN 1 AND 160),
  initial_user_prompt TEXT NOT NULL CHECK (char_length(initial_user_prompt) BETWEEN 1 AND 8000),
  ${TIMESTAMPS}`;

export const TITLE_SOURCE_COLUMN = `
  title_source TEXT NOT NULL DEFAULT 'default'
    CHECK (title_source IN ('manual', 'qwen', 'default'))`;

export const GENERATION_MODE_COLUMN = `
  generation_mode TEXT NOT NULL CHECK (generation_mode IN ('simple', 'advanced'))`;

export const SEED_AND_PROMPT_COLUMNS = `
  seed INTEGER NOT NULL CHECK (seed BETWEEN 0 AND 2147483647),
  fallback_prompt TEXT NOT NULL CHECK (char_length(fallback_prompt) BETWEEN 1 AND 8000),
  compiled_prompt TEXT NOT NULL CHECK (char_length(compiled_prompt) BETWEEN 1 AND 8000)`;

export const ADVANCED_FIELDS_ARE_EMPTY = `
  num_nonnulls(genre, subgenre, style, mood, production, recording_medium) = 0
  AND cardinality(instruments) = 0 AND cardinality(effects) = 0`;

export const PRESET_NAME_COLUMNS = `
  id UUID PRIMARY KEY,
  name TEXT NOT NULL CHECK (char_length(name) BETWEEN 1 AND 80),
  normalized_name TEXT NOT NULL UNIQUE CHECK (char_length(normalized_name) BETWEEN 1 AND 80)`;

/** `kind` is how the kind's tables begin: "sample", "sound_fx", "tone" or "song". */
export function variationHeadColumns(kind: string, { shortestPrompt = 1 } = {}) {
  return `
  id UUID PRIMARY KEY,
  ${kind}_project_id UUID NOT NULL REFERENCES ${kind}_projects (id) ON DELETE CASCADE,
  ordinal INTEGER NOT NULL CHECK (ordinal >= 1),
  is_official BOOLEAN NOT NULL DEFAULT false,
  user_prompt TEXT NOT NULL CHECK (char_length(user_prompt) BETWEEN ${shortestPrompt} AND 4000),
  ${GENERATION_MODE_COLUMN},
  UNIQUE (${kind}_project_id, ordinal)`;
}

export function audioShapeColumns(kind: string) {
  return `
  source_sample_rate_hz INTEGER CHECK (source_sample_rate_hz > 0),
  source_channel_count INTEGER CHECK (source_channel_count > 0),
  source_frame_count BIGINT CHECK (source_frame_count > 0),
  trim_start_frame BIGINT,
  trim_end_frame BIGINT,
  CONSTRAINT ${kind}_variations_audio_shape_check CHECK (
    CASE num_nonnulls(source_sample_rate_hz, source_channel_count, source_frame_count,
                      trim_start_frame, trim_end_frame)
      WHEN 0 THEN true
      WHEN 5 THEN 0 <= trim_start_frame AND trim_start_frame < trim_end_frame
                  AND trim_end_frame <= source_frame_count
      ELSE false
    END
  )`;
}

export function officialVariationIndex(kind: string) {
  return `
CREATE UNIQUE INDEX ${kind}_variations_official_idx
  ON ${kind}_variations (${kind}_project_id) WHERE is_official;`;
}

/** The longest text of each of a preset's `advanced_…` columns, in the order of the columns. */
type AdvancedTextLimits = Record<string, number>;

export const MUSICAL_PRESET_TEXTS = {
  format: 4000,
  genre: 4000,
  subgenre: 4000,
  style: 4000,
  mood: 4000,
  instruments: 4000,
  production: 4000,
  recording_medium: 4000,
  effects: 4000,
  seed: 32,
};

export function advancedTextColumns(table: string, limits: AdvancedTextLimits) {
  const columns = Object.keys(limits).map((field) => `advanced_${field} TEXT NOT NULL DEFAULT ''`);
  return `
  ${columns.join(",\n  ")},
  CONSTRAINT ${table}_advanced_text_check CHECK (${advancedTextRule(limits)})`;
}

export function advancedTextRule(limits: AdvancedTextLimits) {
  return Object.entries(limits)
    .map(([field, limit]) => `char_length(advanced_${field}) <= ${limit}`)
    .join(" AND ");
}

/** The engine's own names for the two references could be longer than a name may be. */
export function membershipTable(kind: string, shortKind = kind) {
  const table = `tolmira_project_${kind}_memberships`;
  return `
CREATE TABLE ${table} (
  tolmira_project_id UUID NOT NULL
    CONSTRAINT tlm_project_${shortKind}_memberships_project_id_fkey
    REFERENCES tolmira_projects (id) ON DELETE CASCADE,
  ${kind}_project_id UUID NOT NULL
    CONSTRAINT tlm_project_${shortKind}_memberships_${shortKind}_id_fkey
    REFERENCES ${kind}_projects (id) ON DELETE CASCADE,
  created_at TIMESTAMPTZ NOT NULL DEFAULT now(),
  PRIMARY KEY (tolmira_project_id, ${kind}_project_id)
);
CREATE INDEX ${table}_${kind}_idx ON ${table} (${kind}_project_id);`;
}

/** Adds the check `<table>_<name>_check`. */
export function addCheck(table: string, name: string, rule: string) {
  return `ALTER TABLE ${table} ADD CONSTRAINT ${table}_${name}_check CHECK (${rule});`;
}

export function dropCheck(table: string, name: string) {
  return `ALTER TABLE ${table} DROP CONSTRAINT ${table}_${name}_check;`;
}

export function replaceCheck(table: string, name: string, rule: string) {
  return `${dropCheck(table, name)}\n${addCheck(table, name, rule)}`;
}
