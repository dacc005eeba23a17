/*
 * Adds tones as a further kind of generated audio, with projects, variations, presets, memberships
 * and a link from inference jobs. The shared fragments give tone tables the same column groups as
 * the other kinds, while local predicates fix the type to 'ringtone' and cap length at 30 seconds.
 * Job changes come last, because their foreign key needs tone_variations.
 */
import {
  ADVANCED_FIELDS_ARE_EMPTY,
  advancedTextColumns,
  audioShapeColumns,
  GENERATION_MODE_COLUMN,
  MUSICAL_KEYS,
  MUSICAL_PRESET_TEXTS,
  membershipTable,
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

/**
 * No model needs its own duration limit here, since the 30-second cap is below the 120 seconds
 * that small models are held to elsewhere.
 */
const IS_TONE_MODEL = `
  model_id IN ('stable-audio-3-small-music', 'stable-audio-3-medium', 'stability-stable-audio-3')`;

/**
 * Admits 'tone-preparation', but the config_shape check from migration 011 stays in force, so such
 * a job must leave current_tags NULL.
 */
const IS_OPERATION = `operation IN (
  'prompt-enhancement', 'sample-preparation', 'sound-fx-preparation', 'tone-preparation',
  'song-preparation')`;

/**
 * Extends the owner count to four columns; it needs tone_variation_id to exist first.
 */
const SINGLE_OWNER = `num_nonnulls(
  sample_variation_id, sound_fx_variation_id, tone_variation_id, song_variation_id) <= 1`;

/**
 * The pair check ties playback_intent to ending_style: 'loopable' goes with 'loop' and 'clean'
 * with 'one-shot', and any other mix fails. Writers must therefore change both columns in the same
 * statement. The table name is passed in to name the constraint.
 */
const toneShapeColumns = (table: string) => `
  opening_style TEXT NOT NULL CHECK (opening_style IN ('immediate', 'short-intro')),
  ending_style TEXT NOT NULL CHECK (ending_style IN ('clean', 'loopable')),
  playback_intent TEXT NOT NULL CONSTRAINT ${table}_playback_intent_check
    CHECK ((ending_style, playback_intent) IN (('loopable', 'loop'), ('clean', 'one-shot')))`;

/**
 * A simple-mode tone must have format 'Band' and empty advanced fields; advanced mode lifts both
 * demands. Deleting a tone variation also deletes its jobs, and the closing index supports finding
 * a variation's jobs in creation order.
 */
export const tones: Migration = {
  id: "012_tones",
  description:
    "Add durable Tones with typed recipes, presets, memberships, and inference ownership",
  sql: `
CREATE TABLE tone_projects (${PROJECT_COLUMNS}, ${TITLE_SOURCE_COLUMN});

CREATE TABLE tone_variations (
  ${variationHeadColumns("tone")},
  generation_type TEXT NOT NULL CHECK (generation_type = 'ringtone'),
  model_id TEXT NOT NULL CHECK (${IS_TONE_MODEL}),
  format TEXT NOT NULL,
  genre TEXT,
  subgenre TEXT,
  style TEXT,
  mood TEXT,
  tempo_bpm INTEGER NOT NULL CHECK (tempo_bpm BETWEEN 40 AND 240),
  musical_key TEXT NOT NULL CHECK (musical_key IN (${MUSICAL_KEYS})),
  instruments TEXT[] NOT NULL DEFAULT '{}',
  production TEXT,
  recording_medium TEXT,
  effects TEXT[] NOT NULL DEFAULT '{}',
  duration_seconds DOUBLE PRECISION NOT NULL CHECK (duration_seconds BETWEEN 1 AND 30),
  ${SEED_AND_PROMPT_COLUMNS},
  ${audioShapeColumns("tone")},
  ${TIMESTAMPS},
  ${toneShapeColumns("tone_variations")},
  CONSTRAINT tone_variations_model_type_check CHECK (${IS_TONE_MODEL}),
  CONSTRAINT tone_variations_recipe_shape_check CHECK (format IS NOT NULL),
  CONSTRAINT tone_variations_simple_shape_check
    CHECK (generation_mode = 'advanced' OR (format = 'Band' AND ${ADVANCED_FIELDS_ARE_EMPTY}))
);
${officialVariationIndex("tone")}

CREATE TABLE tone_presets (
  ${PRESET_NAME_COLUMNS},
  prompt TEXT NOT NULL CHECK (char_length(prompt) <= 4000),
  ${GENERATION_MODE_COLUMN},
  model_id TEXT NOT NULL CHECK (${IS_TONE_MODEL}),
  generation_type TEXT NOT NULL CHECK (generation_type = 'ringtone'),
  duration_seconds DOUBLE PRECISION NOT NULL CHECK (duration_seconds BETWEEN 1 AND 30),
  tempo_bpm INTEGER NOT NULL CHECK (tempo_bpm BETWEEN 40 AND 240),
  musical_key TEXT NOT NULL CHECK (musical_key IN (${MUSICAL_KEYS})),
  ${advancedTextColumns("tone_presets", MUSICAL_PRESET_TEXTS)},
  ${TIMESTAMPS},
  ${toneShapeColumns("tone_presets")},
  CONSTRAINT tone_presets_model_type_check CHECK (${IS_TONE_MODEL}),
  CONSTRAINT tone_presets_model_duration_check CHECK (duration_seconds <= 30)
);

${membershipTable("tone")}

ALTER TABLE inference_jobs
  ADD COLUMN tone_variation_id UUID REFERENCES tone_variations (id) ON DELETE CASCADE;
${replaceCheck("inference_jobs", "operation", IS_OPERATION)}
${replaceCheck("inference_jobs", "single_owner", SINGLE_OWNER)}
CREATE INDEX inference_jobs_tone_variation_idx ON inference_jobs (tone_variation_id, created_at);
`,
};
