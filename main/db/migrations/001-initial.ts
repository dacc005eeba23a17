/*
 * Builds one SQL string that creates the starting tables: sample and song projects with their
 * variations and presets, an inference job table, sample tags, notifications, and the instrument
 * tables appended from a sibling module. The constants and helpers produce column lists and CHECK
 * predicates that are interpolated when the module loads, so several tables share the same wording
 * for models, tempo choices and fill flags. Statement order matters, because a REFERENCES clause
 * needs its target table to exist: inference_jobs follows both variation tables, and
 * sample_tag_assignments follows projects and tags. Most value rules live in the database as
 * constraints, so writers must satisfy them on every insert and update.
 */
import { INSTRUMENT_TABLES } from "./001-initial-instruments";
import {
  ADVANCED_FIELDS_ARE_EMPTY,
  advancedTextColumns,
  audioShapeColumns,
  GENERATION_MODE_COLUMN,
  MUSICAL_KEYS,
  MUSICAL_PRESET_TEXTS,
  officialVariationIndex,
  PRESET_NAME_COLUMNS,
  PROJECT_COLUMNS,
  SEED_AND_PROMPT_COLUMNS,
  TIMESTAMPS,
  variationHeadColumns,
} from "./fragments";
import type { Migration } from "./migration";

/**
 * Bare predicate for the model_id column checks of sample_variations and sample_presets. It
 * accepts the sfx model for any row; whether that model suits the row's type is decided separately
 * by MODEL_FITS_TYPE.
 */
const IS_LOCAL_MODEL = `
  model_id IN ('stable-audio-3-small-music', 'stable-audio-3-medium', 'stable-audio-3-small-sfx')`;

/**
 * Pairs model and type across two columns, so it has to be a table-level constraint. The medium
 * model passes with any type, while 'stable-audio-3-small-music' with 'sfx' matches no branch and
 * is rejected. Both columns are NOT NULL where this is used, so the result cannot be unknown. Its
 * top level is an OR, so parenthesize it before joining it to other conditions.
 */
const MODEL_FITS_TYPE = `
  model_id = 'stable-audio-3-medium'
  OR (model_id = 'stable-audio-3-small-music' AND generation_type IN ('music', 'instrument'))
  OR (model_id = 'stable-audio-3-small-sfx' AND generation_type = 'sfx')`;

/**
 * Quoted SQL literals meant to sit inside IN (...). A song variation may leave tempo_choice NULL,
 * because a CHECK accepts an unknown result, but a song preset must pick one of these values.
 */
const TEMPO_CHOICES = "'surprise', 'slow', 'medium', 'fast', 'very-fast'";

/**
 * Logical field names, not column names: 'tempo' and 'duration' correspond to tempo_bpm and
 * duration_seconds in song_variations. Every entry yields a _source column there and a qwen_fill_
 * column in both song_variations and song_presets.
 */
const SONG_FIELDS = [
  "format",
  "genre",
  "subgenre",
  "style",
  "mood",
  "tempo",
  "musical_key",
  "instruments",
  "production",
  "recording_medium",
  "effects",
  "duration",
  "seed",
];

/**
 * Holds the same thirteen names as SONG_FIELDS in another order, so keep the two in step;
 * otherwise a preset would have a fill flag without its text, or the reverse. The keys become
 * columns with an advanced_ prefix, which the closing CHECK of song_presets relies on when it
 * names advanced_musical_key.
 */
const SONG_PRESET_TEXTS = {
  duration: 32,
  format: 4000,
  genre: 4000,
  subgenre: 4000,
  style: 4000,
  mood: 4000,
  tempo: 32,
  musical_key: 32,
  instruments: 4000,
  production: 4000,
  recording_medium: 4000,
  effects: 4000,
  seed: 32,
};

/**
 * Turns 'genre' into "qwen_fill_genre BOOLEAN NOT NULL DEFAULT false" and joins the results
 * without a trailing comma, so the surrounding template supplies it. The title is absent from the
 * list, which is why song_projects declares qwen_fill_title by hand.
 */
const QWEN_FILL_COLUMNS = SONG_FIELDS.map(
  (field) => `qwen_fill_${field} BOOLEAN NOT NULL DEFAULT false`,
).join(",\n  ");

/**
 * Emits a column with its own CHECK, for example title_source for "title". There is no default, so
 * every insert has to state where the value came from. It is called directly for the project title
 * and mapped over SONG_FIELDS for variations.
 */
const sourceColumn = (field: string) => `${field}_source TEXT NOT NULL
    CHECK (${field}_source IN ('manual', 'stock', 'random', 'qwen', 'default'))`;

/**
 * Several checks depend on how NULL behaves, since a CHECK passes on unknown. For 'sfx' the CASE
 * yields NULL, and IS NOT DISTINCT FROM then demands a NULL format. In a qwen job, current_tags
 * must be present exactly when operation is 'sample-preparation'; the same operator makes a NULL
 * operation count as false. A job may have one owning variation or none, but not both kinds.
 * Deleting a variation deletes its jobs, whereas deleting a retried or blocking job just clears
 * the link. Song length starts at 120 seconds, sample length at 1.
 */
export const initialSchema: Migration = {
  id: "001_initial",
  description: "Initial schema",
  sql: `
CREATE TABLE sample_projects (${PROJECT_COLUMNS});

CREATE TABLE sample_variations (
  ${variationHeadColumns("sample")},
  generation_type TEXT NOT NULL CHECK (generation_type IN ('music', 'instrument', 'sfx')),
  model_id TEXT NOT NULL CHECK (${IS_LOCAL_MODEL}),
  format TEXT,
  genre TEXT,
  subgenre TEXT,
  style TEXT,
  mood TEXT,
  tempo_bpm INTEGER CHECK (tempo_bpm BETWEEN 40 AND 240),
  musical_key TEXT CHECK (musical_key IN (${MUSICAL_KEYS})),
  instruments TEXT[] NOT NULL DEFAULT '{}',
  production TEXT,
  recording_medium TEXT,
  effects TEXT[] NOT NULL DEFAULT '{}',
  duration_seconds DOUBLE PRECISION NOT NULL CHECK (duration_seconds BETWEEN 1 AND 380),
  ${SEED_AND_PROMPT_COLUMNS},
  ${audioShapeColumns("sample")},
  ${TIMESTAMPS},
  CONSTRAINT sample_variations_recipe_shape_check CHECK (
    (generation_type IN ('music', 'instrument') AND num_nulls(tempo_bpm, musical_key, format) = 0)
    OR (generation_type = 'sfx' AND cardinality(instruments) = 0
        AND num_nonnulls(tempo_bpm, musical_key, format, genre, subgenre) = 0)
  ),
  CONSTRAINT sample_variations_model_type_check CHECK (${MODEL_FITS_TYPE}),
  CONSTRAINT sample_variations_simple_shape_check CHECK (
    generation_mode = 'advanced' OR (
      format IS NOT DISTINCT FROM
        CASE generation_type WHEN 'music' THEN 'Band' WHEN 'instrument' THEN 'Solo' END
      AND ${ADVANCED_FIELDS_ARE_EMPTY}
    )
  )
);
${officialVariationIndex("sample")}

CREATE TABLE song_projects (
  id UUID PRIMARY KEY,
  title TEXT NOT NULL CHECK (char_length(title) BETWEEN 1 AND 160),
  ${sourceColumn("title")},
  qwen_fill_title BOOLEAN NOT NULL DEFAULT false,
  ${TIMESTAMPS}
);
CREATE INDEX song_projects_updated_idx ON song_projects (updated_at DESC);

CREATE TABLE song_variations (
  ${variationHeadColumns("song", { shortestPrompt: 0 })},
  catalog_version TEXT NOT NULL CHECK (char_length(catalog_version) BETWEEN 1 AND 64),
  format TEXT,
  genre TEXT,
  subgenre TEXT,
  style TEXT,
  mood TEXT,
  tempo_choice TEXT CHECK (tempo_choice IN (${TEMPO_CHOICES})),
  tempo_bpm INTEGER CHECK (tempo_bpm BETWEEN 40 AND 240),
  musical_key TEXT NOT NULL CHECK (musical_key IN (${MUSICAL_KEYS})),
  instruments TEXT[] NOT NULL DEFAULT '{}',
  production TEXT,
  recording_medium TEXT,
  effects TEXT[] NOT NULL DEFAULT '{}',
  duration_seconds DOUBLE PRECISION NOT NULL CHECK (duration_seconds BETWEEN 120 AND 380),
  ${SEED_AND_PROMPT_COLUMNS},
  ${SONG_FIELDS.map(sourceColumn).join(",\n  ")},
  ${QWEN_FILL_COLUMNS},
  ${audioShapeColumns("song")},
  ${TIMESTAMPS}
);
${officialVariationIndex("song")}

CREATE TABLE sample_presets (
  ${PRESET_NAME_COLUMNS},
  prompt TEXT NOT NULL CHECK (char_length(prompt) <= 4000),
  ${GENERATION_MODE_COLUMN},
  model_id TEXT NOT NULL CHECK (${IS_LOCAL_MODEL}),
  generation_type TEXT NOT NULL CHECK (generation_type IN ('music', 'instrument', 'sfx')),
  duration_seconds DOUBLE PRECISION NOT NULL CHECK (duration_seconds BETWEEN 1 AND 380),
  tempo_bpm INTEGER NOT NULL CHECK (tempo_bpm BETWEEN 40 AND 240),
  musical_key TEXT NOT NULL CHECK (musical_key IN (${MUSICAL_KEYS})),
  ${advancedTextColumns("sample_presets", MUSICAL_PRESET_TEXTS)},
  ${TIMESTAMPS},
  CONSTRAINT sample_presets_model_type_check CHECK (${MODEL_FITS_TYPE}),
  CONSTRAINT sample_presets_model_duration_check
    CHECK (model_id = 'stable-audio-3-medium' OR duration_seconds <= 120)
);

CREATE TABLE song_presets (
  ${PRESET_NAME_COLUMNS},
  direction TEXT NOT NULL CHECK (char_length(direction) <= 4000),
  ${GENERATION_MODE_COLUMN},
  catalog_version TEXT NOT NULL CHECK (char_length(catalog_version) BETWEEN 1 AND 64),
  simple_genre_id TEXT NOT NULL CHECK (char_length(simple_genre_id) BETWEEN 1 AND 64),
  simple_style_id TEXT NOT NULL CHECK (char_length(simple_style_id) BETWEEN 1 AND 64),
  simple_mood_id TEXT NOT NULL CHECK (char_length(simple_mood_id) BETWEEN 1 AND 64),
  simple_tempo_choice TEXT NOT NULL CHECK (simple_tempo_choice IN (${TEMPO_CHOICES})),
  musical_key_choice TEXT NOT NULL CHECK (musical_key_choice IN ('surprise', ${MUSICAL_KEYS})),
  simple_length_id TEXT NOT NULL
    CHECK (simple_length_id IN ('extra-short', 'short', 'medium', 'long', 'extra-long')),
  ${advancedTextColumns("song_presets", SONG_PRESET_TEXTS)},
  ${QWEN_FILL_COLUMNS},
  ${TIMESTAMPS},
  CHECK (advanced_musical_key IN ('', ${MUSICAL_KEYS}))
);

CREATE TABLE inference_jobs (
  id UUID PRIMARY KEY,
  retry_of UUID REFERENCES inference_jobs (id) ON DELETE SET NULL,
  sample_variation_id UUID REFERENCES sample_variations (id) ON DELETE CASCADE,
  song_variation_id UUID REFERENCES song_variations (id) ON DELETE CASCADE,
  blocked_by_job_id UUID REFERENCES inference_jobs (id) ON DELETE SET NULL,
  kind TEXT NOT NULL CHECK (kind IN ('stable-audio', 'qwen')),
  model_id TEXT NOT NULL,
  prompt TEXT NOT NULL,
  original_prompt TEXT,
  title TEXT,
  seconds DOUBLE PRECISION CHECK (seconds >= 1),
  tempo_bpm INTEGER CHECK (tempo_bpm BETWEEN 1 AND 999),
  musical_key TEXT CHECK (musical_key IN (${MUSICAL_KEYS})),
  steps INTEGER CHECK (steps BETWEEN 1 AND 50),
  seed INTEGER CHECK (seed BETWEEN -1 AND 2147483647),
  cfg DOUBLE PRECISION,
  negative_prompt TEXT,
  weights_path TEXT,
  operation TEXT
    CHECK (operation IN ('prompt-enhancement', 'sample-preparation', 'song-preparation')),
  system_prompt TEXT,
  model_size TEXT,
  model_path TEXT,
  max_tokens INTEGER CHECK (max_tokens BETWEEN 1 AND 32768),
  temperature DOUBLE PRECISION CHECK (temperature BETWEEN 0 AND 5),
  examples JSONB CHECK (jsonb_typeof(examples) = 'array'),
  current_tags TEXT[],
  status TEXT NOT NULL CHECK (status IN (
    'queued', 'dispatching', 'running', 'cancelling',
    'completed', 'failed', 'cancelled', 'interrupted'
  )),
  progress DOUBLE PRECISION NOT NULL DEFAULT 0 CHECK (progress BETWEEN 0 AND 1),
  temp_output_path TEXT,
  output_path TEXT,
  result JSONB,
  error_code TEXT,
  error_message TEXT,
  attempt INTEGER NOT NULL DEFAULT 0 CHECK (attempt >= 0),
  created_at TIMESTAMPTZ NOT NULL DEFAULT now(),
  started_at TIMESTAMPTZ,
  finished_at TIMESTAMPTZ,
  updated_at TIMESTAMPTZ NOT NULL DEFAULT now(),
  CONSTRAINT inference_jobs_single_owner_check
    CHECK (num_nonnulls(sample_variation_id, song_variation_id) <= 1),
  CONSTRAINT inference_jobs_config_shape_check CHECK (
    (kind = 'stable-audio'
      AND num_nulls(seconds, steps, seed, cfg, weights_path) = 0
      AND num_nonnulls(operation, system_prompt, model_size, model_path, max_tokens, temperature,
                       examples, current_tags) = 0)
    OR (kind = 'qwen'
      AND num_nonnulls(original_prompt, title, seconds, tempo_bpm, musical_key, steps, seed, cfg,
                       negative_prompt, weights_path) = 0
      AND num_nulls(model_size, model_path, max_tokens, temperature) = 0
      AND (current_tags IS NOT NULL) = (operation IS NOT DISTINCT FROM 'sample-preparation'))
  )
);
CREATE INDEX inference_jobs_status_created_idx ON inference_jobs (status, created_at);
CREATE INDEX inference_jobs_retry_of_idx ON inference_jobs (retry_of);
CREATE INDEX inference_jobs_sample_variation_idx
  ON inference_jobs (sample_variation_id, created_at);
CREATE INDEX inference_jobs_song_variation_idx ON inference_jobs (song_variation_id, created_at);
CREATE INDEX inference_jobs_blocked_by_idx
  ON inference_jobs (blocked_by_job_id) WHERE blocked_by_job_id IS NOT NULL;

CREATE TABLE sample_tags (
  id UUID PRIMARY KEY DEFAULT gen_random_uuid(),
  name TEXT NOT NULL CHECK (char_length(name) BETWEEN 1 AND 32),
  normalized_name TEXT NOT NULL UNIQUE CHECK (char_length(normalized_name) BETWEEN 1 AND 32),
  created_at TIMESTAMPTZ NOT NULL DEFAULT now()
);

CREATE TABLE sample_tag_assignments (
  sample_project_id UUID NOT NULL REFERENCES sample_projects (id) ON DELETE CASCADE,
  tag_id UUID NOT NULL REFERENCES sample_tags (id) ON DELETE CASCADE,
  created_at TIMESTAMPTZ NOT NULL DEFAULT now(),
  PRIMARY KEY (sample_project_id, tag_id)
);
CREATE INDEX sample_tag_assignments_tag_idx ON sample_tag_assignments (tag_id);

CREATE TABLE notifications (
  id UUID PRIMARY KEY DEFAULT gen_random_uuid(),
  level TEXT NOT NULL CHECK (level IN ('info', 'warning', 'error')),
  title TEXT NOT NULL,
  message TEXT NOT NULL,
  created_at TIMESTAMPTZ NOT NULL DEFAULT now()
);
CREATE INDEX notifications_created_idx ON notifications (created_at DESC);

${INSTRUMENT_TABLES}`,
};
