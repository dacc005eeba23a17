/*
 * Moves sound effects out of the sample tables into their own projects, variations, presets and
 * tags, then lets inference jobs belong to them. It first refuses to run if sample projects,
 * presets or tags hold rows, then narrows the sample tables to music and instrument, creates the
 * sound_fx tables, and finally alters inference_jobs. That last step has to follow the creation of
 * sound_fx_variations, which the new foreign key references.
 */
import {
  ADVANCED_FIELDS_ARE_EMPTY,
  advancedTextColumns,
  audioShapeColumns,
  GENERATION_MODE_COLUMN,
  MUSICAL_KEYS,
  officialVariationIndex,
  PRESET_NAME_COLUMNS,
  PROJECT_COLUMNS,
  replaceCheck,
  SEED_AND_PROMPT_COLUMNS,
  TIMESTAMPS,
  TITLE_SOURCE_COLUMN,
  variationHeadColumns,
} from "./fragments";
import type { Migration } from "./migration";

const IS_SAMPLE_TYPE = "generation_type IN ('music', 'instrument')";
/**
 * Serves as both the model_id and the model_type check on the sample tables. With 'sfx' gone,
 * either remaining type accepts either model, so the pairing rule shrinks to this list.
 */
const IS_SAMPLE_MODEL = "model_id IN ('stable-audio-3-small-music', 'stable-audio-3-medium')";
const IS_SOUND_FX_MODEL = "model_id IN ('stable-audio-3-small-sfx', 'stable-audio-3-medium')";
const IS_PLAYBACK_INTENT = "playback_intent IN ('one-shot', 'loop')";
/**
 * A 121-second row is refused for the small sfx model but accepted for the medium one, whose upper
 * bound of 380 comes from the duration_seconds column check.
 */
const MODEL_FITS_DURATION = "model_id = 'stable-audio-3-medium' OR duration_seconds <= 120";

/**
 * Compares type and format as a pair, so 'music' with 'Band' passes in simple mode and 'music'
 * with 'Solo' fails. The NULL-safe comparison of migration 001 is no longer needed, because format
 * becomes NOT NULL first.
 */
const SIMPLE_SAMPLE_SHAPE = `
  generation_mode = 'advanced' OR (
    (generation_type, format) IN (('music', 'Band'), ('instrument', 'Solo'))
    AND ${ADVANCED_FIELDS_ARE_EMPTY}
  )`;

/**
 * Covers the text fields a sound effect has; format, genre, tempo, key and instruments have no
 * counterpart in sound_fx_variations either. The style entry becomes advanced_style, which
 * migration 007 renames.
 */
const SOUND_FX_PRESET_TEXTS = {
  style: 4000,
  mood: 4000,
  production: 4000,
  recording_medium: 4000,
  effects: 4000,
  seed: 32,
};

/**
 * A NULL operation still passes, since IN yields unknown for it.
 */
const IS_OPERATION = `operation IN (
  'prompt-enhancement', 'sample-preparation', 'sound-fx-preparation', 'song-preparation')`;

/**
 * Counts owners across all three variation columns, so a job with none remains valid. The
 * constraint can be replaced only after sound_fx_variation_id has been added.
 */
const SINGLE_OWNER = `
  num_nonnulls(sample_variation_id, sound_fx_variation_id, song_variation_id) <= 1`;

/**
 * Differs from the shape in migration 002 in its last condition: both sample and sound effect
 * preparation now require current_tags, and other qwen jobs must leave it NULL. COALESCE turns the
 * unknown result of a NULL operation into false, so the equality still gives a definite answer.
 */
const JOB_SHAPE = `
  (kind = 'stable-audio'
    AND num_nulls(seconds, steps, seed, cfg, weights_path, sigma_max) = 0
    AND num_nonnulls(operation, system_prompt, model_size, model_path, max_tokens, temperature,
                     examples, current_tags) = 0)
  OR (kind = 'qwen'
    AND num_nonnulls(original_prompt, title, seconds, tempo_bpm, musical_key, steps, seed, cfg,
                     negative_prompt, weights_path, sigma_max, audio_input_id) = 0
    AND num_nulls(model_size, model_path, max_tokens, temperature) = 0
    AND (current_tags IS NOT NULL)
      = COALESCE(operation IN ('sample-preparation', 'sound-fx-preparation'), false))`;

/**
 * The DO block raises an exception before any table is touched, because old sfx rows have NULL
 * format, tempo and key and could not meet the SET NOT NULL steps or the narrowed type check.
 * Variation columns are made NOT NULL before their checks are replaced, which lets those checks
 * skip NULL handling. Tag assignments are created after both tables they reference, and deleting a
 * project or a tag removes its assignments.
 */
export const soundFxProjects: Migration = {
  id: "005_sound_fx_projects",
  description: "Split Sound FX into its own durable project owner",
  sql: `
DO $$
BEGIN
  IF EXISTS (SELECT FROM sample_projects)
    OR EXISTS (SELECT FROM sample_presets)
    OR EXISTS (SELECT FROM sample_tags)
  THEN
    RAISE EXCEPTION 'Sample and Sound FX development data must be reset before migration 005'
      USING ERRCODE = '55000';
  END IF;
END $$;

ALTER TABLE sample_variations
  ALTER COLUMN format SET NOT NULL,
  ALTER COLUMN tempo_bpm SET NOT NULL,
  ALTER COLUMN musical_key SET NOT NULL,
  ALTER COLUMN playback_intent SET NOT NULL;
${replaceCheck("sample_variations", "generation_type", IS_SAMPLE_TYPE)}
${replaceCheck("sample_variations", "model_id", IS_SAMPLE_MODEL)}
${replaceCheck("sample_variations", "tempo_bpm", "tempo_bpm BETWEEN 40 AND 240")}
${replaceCheck("sample_variations", "musical_key", `musical_key IN (${MUSICAL_KEYS})`)}
${replaceCheck("sample_variations", "recipe_shape", "format IS NOT NULL")}
${replaceCheck("sample_variations", "model_type", IS_SAMPLE_MODEL)}
${replaceCheck("sample_variations", "simple_shape", SIMPLE_SAMPLE_SHAPE)}
${replaceCheck("sample_variations", "playback_intent", IS_PLAYBACK_INTENT)}

${replaceCheck("sample_presets", "model_id", IS_SAMPLE_MODEL)}
${replaceCheck("sample_presets", "generation_type", IS_SAMPLE_TYPE)}
${replaceCheck("sample_presets", "model_type", IS_SAMPLE_MODEL)}

CREATE TABLE sound_fx_projects (${PROJECT_COLUMNS}, ${TITLE_SOURCE_COLUMN});

CREATE TABLE sound_fx_variations (
  ${variationHeadColumns("sound_fx")},
  model_id TEXT NOT NULL CHECK (${IS_SOUND_FX_MODEL}),
  style TEXT,
  mood TEXT,
  production TEXT,
  recording_medium TEXT,
  effects TEXT[] NOT NULL DEFAULT '{}',
  duration_seconds DOUBLE PRECISION NOT NULL CHECK (duration_seconds BETWEEN 1 AND 380),
  ${SEED_AND_PROMPT_COLUMNS},
  ${audioShapeColumns("sound_fx")},
  ${TIMESTAMPS},
  playback_intent TEXT NOT NULL CHECK (${IS_PLAYBACK_INTENT}),
  CONSTRAINT sound_fx_variations_model_duration_check CHECK (${MODEL_FITS_DURATION}),
  CONSTRAINT sound_fx_variations_simple_shape_check CHECK (
    generation_mode = 'advanced'
    OR (num_nonnulls(style, mood, production, recording_medium) = 0 AND cardinality(effects) = 0)
  )
);
${officialVariationIndex("sound_fx")}

CREATE TABLE sound_fx_presets (
  ${PRESET_NAME_COLUMNS},
  prompt TEXT NOT NULL CHECK (char_length(prompt) <= 4000),
  ${GENERATION_MODE_COLUMN},
  model_id TEXT NOT NULL CHECK (${IS_SOUND_FX_MODEL}),
  duration_seconds DOUBLE PRECISION NOT NULL CHECK (duration_seconds BETWEEN 1 AND 380),
  ${advancedTextColumns("sound_fx_presets", SOUND_FX_PRESET_TEXTS)},
  ${TIMESTAMPS},
  playback_intent TEXT NOT NULL CHECK (${IS_PLAYBACK_INTENT}),
  CONSTRAINT sound_fx_presets_model_duration_check CHECK (${MODEL_FITS_DURATION})
);

CREATE TABLE sound_fx_tags (
  id UUID PRIMARY KEY DEFAULT gen_random_uuid(),
  name TEXT NOT NULL,
  normalized_name TEXT NOT NULL UNIQUE,
  created_at TIMESTAMPTZ NOT NULL DEFAULT now()
);

CREATE TABLE sound_fx_tag_assignments (
  sound_fx_project_id UUID NOT NULL REFERENCES sound_fx_projects (id) ON DELETE CASCADE,
  tag_id UUID NOT NULL REFERENCES sound_fx_tags (id) ON DELETE CASCADE,
  created_at TIMESTAMPTZ NOT NULL DEFAULT now(),
  PRIMARY KEY (sound_fx_project_id, tag_id)
);

ALTER TABLE inference_jobs
  ADD COLUMN sound_fx_variation_id UUID REFERENCES sound_fx_variations (id) ON DELETE CASCADE;
${replaceCheck("inference_jobs", "operation", IS_OPERATION)}
${replaceCheck("inference_jobs", "single_owner", SINGLE_OWNER)}
${replaceCheck("inference_jobs", "config_shape", JOB_SHAPE)}
CREATE INDEX inference_jobs_sound_fx_variation_idx
  ON inference_jobs (sound_fx_variation_id, created_at);
`,
};
