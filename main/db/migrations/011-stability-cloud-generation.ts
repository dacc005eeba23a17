/*
 * Lets rows select the 'stability-stable-audio-3' model and records on each inference job where it
 * runs. Model and duration checks on samples and sound effects are widened first; then
 * inference_jobs gains its provider columns, which the rebuilt job checks depend on.
 */
import { addCheck, replaceCheck, SHA_256_PATTERN } from "./fragments";
import type { Migration } from "./migration";

/**
 * Quoted literals for IN (...). Models listed here are exempt from the 120-second limit in
 * MODEL_FITS_DURATION.
 */
const LARGE_MODELS = "'stable-audio-3-medium', 'stability-stable-audio-3'";
const IS_SAMPLE_MODEL = `model_id IN ('stable-audio-3-small-music', ${LARGE_MODELS})`;
const IS_SOUND_FX_MODEL = `model_id IN ('stable-audio-3-small-sfx', ${LARGE_MODELS})`;
const MODEL_FITS_DURATION = `model_id IN (${LARGE_MODELS}) OR duration_seconds <= 120`;

/**
 * Request id and submission time must appear together: a time without an id fails the first
 * branch, an id without a time the second.
 */
const PROVIDER_REQUEST = `
  CASE WHEN provider_request_id IS NULL THEN provider_submitted_at IS NULL
    ELSE provider_request_id ~ ${SHA_256_PATTERN} AND provider_submitted_at IS NOT NULL
  END`;

const RUNS_LOCALLY = `
  execution_backend = 'local' AND num_nonnulls(
    provider_model_id, provider_request_id, provider_submitted_at, provider_key_fingerprint) = 0`;

/**
 * IS NOT DISTINCT FROM and IS TRUE make a missing model or fingerprint count as false; a plain
 * comparison would give unknown, which a CHECK accepts. The request id is not demanded here, so it
 * may still be NULL.
 */
const RUNS_AT_STABILITY = `
  execution_backend = 'stability' AND provider_model_id IS NOT DISTINCT FROM 'stable-audio-3'
  AND (provider_key_fingerprint ~ ${SHA_256_PATTERN}) IS TRUE`;

/**
 * A local stable-audio job needs weights_path and a stability job must leave it NULL. Qwen jobs
 * have to run locally.
 */
const JOB_SHAPE = `
  (kind = 'stable-audio'
    AND num_nulls(seconds, steps, seed, cfg, sigma_max) = 0
    AND ((${RUNS_LOCALLY} AND weights_path IS NOT NULL)
      OR (${RUNS_AT_STABILITY} AND weights_path IS NULL))
    AND num_nonnulls(operation, system_prompt, model_size, model_path, max_tokens, temperature,
                     examples, current_tags) = 0)
  OR (kind = 'qwen'
    AND num_nonnulls(original_prompt, title, seconds, tempo_bpm, musical_key, steps, seed, cfg,
                     negative_prompt, weights_path, sigma_max, audio_input_id,
                     audio_input_strength) = 0
    AND ${RUNS_LOCALLY}
    AND num_nulls(model_size, model_path, max_tokens, temperature) = 0
    AND (current_tags IS NOT NULL)
      = COALESCE(operation IN ('sample-preparation', 'sound-fx-preparation'), false))`;

/**
 * Strength may be NULL even with an input, which keeps earlier jobs valid, as the column is new in
 * this migration.
 */
const JOB_AUDIO_INPUT = `
  CASE WHEN audio_input_id IS NULL
    THEN audio_input_strength IS NULL AND (sigma_max IS NULL OR sigma_max = 1)
    ELSE (audio_input_strength IS NULL OR audio_input_strength BETWEEN 0.05 AND 0.95)
      AND (sigma_max BETWEEN 0.01 AND 0.99) IS TRUE
  END`;

/**
 * Existing jobs take the 'local' default and NULL provider columns, which is the combination
 * RUNS_LOCALLY requires.
 */
export const stabilityCloudGeneration: Migration = {
  id: "011_stability_cloud_generation",
  description: "Add Stability cloud generation state and model selections",
  sql: `
${replaceCheck("sample_variations", "model_id", IS_SAMPLE_MODEL)}
${replaceCheck("sample_variations", "model_type", IS_SAMPLE_MODEL)}

${replaceCheck("sample_presets", "model_id", IS_SAMPLE_MODEL)}
${replaceCheck("sample_presets", "model_type", IS_SAMPLE_MODEL)}
${replaceCheck("sample_presets", "model_duration", MODEL_FITS_DURATION)}

${replaceCheck("sound_fx_variations", "model_id", IS_SOUND_FX_MODEL)}
${replaceCheck("sound_fx_variations", "model_duration", MODEL_FITS_DURATION)}

${replaceCheck("sound_fx_presets", "model_id", IS_SOUND_FX_MODEL)}
${replaceCheck("sound_fx_presets", "model_duration", MODEL_FITS_DURATION)}

ALTER TABLE song_presets ADD COLUMN model_id TEXT NOT NULL DEFAULT 'stable-audio-3-medium'
  CHECK (model_id IN (${LARGE_MODELS}));

ALTER TABLE inference_jobs
  ADD COLUMN execution_backend TEXT NOT NULL DEFAULT 'local'
    CHECK (execution_backend IN ('local', 'stability')),
  ADD COLUMN provider_model_id TEXT,
  ADD COLUMN provider_request_id TEXT,
  ADD COLUMN provider_submitted_at TIMESTAMPTZ,
  ADD COLUMN provider_key_fingerprint TEXT,
  ADD COLUMN audio_input_strength DOUBLE PRECISION;
${addCheck("inference_jobs", "provider_request", PROVIDER_REQUEST)}
${replaceCheck("inference_jobs", "config_shape", JOB_SHAPE)}
${replaceCheck("inference_jobs", "audio_input", JOB_AUDIO_INPUT)}
`,
};
