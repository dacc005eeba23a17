/*
 * Adds stored audio inputs for songs and links them to variations and inference jobs. The new
 * table comes first so both foreign keys can resolve, and the job checks come last, after
 * sigma_max has been filled in.
 */
import { addCheck, replaceCheck } from "./fragments";
import type { Migration } from "./migration";

/**
 * Replaces the job shape from migration 001: a stable-audio job must now carry sigma_max, and a
 * qwen job must leave both new columns NULL.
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
    AND (current_tags IS NOT NULL) = (operation IS NOT DISTINCT FROM 'sample-preparation'))`;

/**
 * IS TRUE turns an unknown result into false, so an input with a NULL sigma_max is rejected
 * instead of slipping through the CHECK.
 */
const JOB_AUDIO_INPUT = `
  CASE WHEN audio_input_id IS NULL THEN sigma_max IS NULL OR sigma_max = 1
    ELSE (sigma_max BETWEEN 0.01 AND 0.99) IS TRUE
  END`;

/**
 * The UPDATE must precede the new shape check, or existing stable-audio rows with a NULL sigma_max
 * would fail it. The frame_count range equals 1 to 380 seconds: 16758000 / 44100 = 380.
 */
export const songAudioInputs: Migration = {
  id: "002_song_audio_inputs",
  description: "Song audio-to-audio inputs",
  sql: `
CREATE TABLE song_audio_inputs (
  id UUID PRIMARY KEY,
  display_name TEXT NOT NULL CHECK (char_length(display_name) BETWEEN 1 AND 255),
  sample_rate_hz INTEGER NOT NULL CHECK (sample_rate_hz = 44100),
  channel_count INTEGER NOT NULL CHECK (channel_count IN (1, 2)),
  frame_count BIGINT NOT NULL CHECK (frame_count BETWEEN 44100 AND 16758000),
  byte_length BIGINT NOT NULL CHECK (byte_length > 0),
  created_at TIMESTAMPTZ NOT NULL DEFAULT now()
);
CREATE INDEX song_audio_inputs_created_idx ON song_audio_inputs (created_at);

ALTER TABLE song_variations
  ADD COLUMN audio_input_id UUID REFERENCES song_audio_inputs (id),
  ADD COLUMN audio_input_strength DOUBLE PRECISION,
  ADD CONSTRAINT song_variations_audio_input_check CHECK (
    CASE WHEN audio_input_id IS NULL THEN audio_input_strength IS NULL
      ELSE (audio_input_strength BETWEEN 0.05 AND 0.95) IS TRUE
    END
  );

ALTER TABLE inference_jobs
  ADD COLUMN audio_input_id UUID REFERENCES song_audio_inputs (id),
  ADD COLUMN sigma_max DOUBLE PRECISION;

-- Every job so far started from pure noise.
UPDATE inference_jobs SET sigma_max = 1 WHERE kind = 'stable-audio';

${replaceCheck("inference_jobs", "config_shape", JOB_SHAPE)}
${addCheck("inference_jobs", "audio_input", JOB_AUDIO_INPUT)}
`,
};
