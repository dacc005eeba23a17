/*
 * Widens jobs, variations and presets to take Lyria beside the existing models. The rule strings
 * are spliced into one SQL script, which adds columns before the checks that read them and settles
 * each song variation's model before the rules that depend on it. PostgreSQL tests existing rows
 * against each new check, so a row that doesn't fit makes the migration fail.
 */
import { addCheck, IS_LYRIA_MODEL, replaceCheck, SHA_256_PATTERN } from "./fragments";
import type { Migration } from "./migration";

/**
 * Kept without brackets so that the sample rule can put the small model in front of the same four.
 */
const LARGE_MODELS = `
  'stable-audio-3-medium', 'stability-stable-audio-3', 'lyria-3-clip-preview', 'lyria-3.5'`;
const IS_LARGE_MODEL = `model_id IN (${LARGE_MODELS})`;
const IS_SAMPLE_MODEL = `model_id IN ('stable-audio-3-small-music', ${LARGE_MODELS})`;
const IS_BACKEND = "execution_backend IN ('local', 'stability', 'gemini')";

const MCP_KIND = `
  submission_source <> 'mcp' OR (kind IN ('stable-audio', 'lyria') AND blocked_by_job_id IS NULL)`;

/**
 * Only custom lyrics must be non-blank; 'generated' with an empty text passes. NULL in either
 * column could make the rule NULL, and so pass, which is why the job rule counts NULLs separately.
 */
const LYRICS = `
  lyrics_mode IN ('instrumental', 'generated', 'custom') AND char_length(lyrics_text) <= 8000
  AND (lyrics_mode <> 'custom' OR btrim(lyrics_text) <> '')`;

/**
 * Jobs of other kinds leave the three text columns NULL. A Lyria job needs its provider model, key
 * fingerprint and lyrics, may have generated text, and belongs to exactly one sample or song
 * variation. num_nulls and num_nonnulls return a number even for NULL input, so a missing value
 * gives false here, not a NULL that would pass.
 */
const LYRIA_JOB_SHAPE = `
  CASE WHEN kind <> 'lyria' THEN num_nonnulls(lyrics_mode, lyrics_text, generated_text) = 0
  ELSE
    num_nulls(provider_model_id, provider_key_fingerprint, lyrics_mode, lyrics_text) = 0
    AND execution_backend = 'gemini' AND ${IS_LYRIA_MODEL} AND provider_model_id = model_id
    AND provider_key_fingerprint ~ ${SHA_256_PATTERN}
    AND ${LYRICS}
    AND (generated_text IS NULL OR char_length(generated_text) <= 64000)
    AND num_nonnulls(provider_request_id, provider_submitted_at, seconds, seed, steps, cfg,
                     sigma_max, negative_prompt, weights_path, audio_input_id,
                     audio_input_strength, operation, system_prompt, model_size, model_path,
                     max_tokens, temperature, examples, current_tags, blocked_by_job_id) = 0
    AND num_nonnulls(sample_variation_id, song_variation_id) = 1
    AND num_nonnulls(sound_fx_variation_id, tone_variation_id) = 0
  END`;

/**
 * IS NOT DISTINCT FROM makes a NULL duration false for the clip model, where = would yield NULL
 * and pass. Models outside Lyria must keep both seed and duration, and have no lyrics.
 */
const LYRIA_VARIATION_SHAPE = `
  CASE model_id
    WHEN 'lyria-3-clip-preview' THEN seed IS NULL AND duration_seconds IS NOT DISTINCT FROM 30
    WHEN 'lyria-3.5' THEN seed IS NULL AND duration_seconds IS NULL
    ELSE num_nulls(seed, duration_seconds) = 0 AND lyrics_mode = 'instrumental' AND lyrics_text = ''
  END`;

/**
 * A 'lyria-3.5' song has a NULL duration, so this yields NULL and passes. The clip's 30 seconds
 * lie outside 120 to 380 and need a branch of their own.
 */
const SONG_DURATION = `
  duration_seconds BETWEEN 120 AND 380
  OR (model_id = 'lyria-3-clip-preview' AND duration_seconds = 30)`;

/**
 * The defaults fill existing rows with values that the check added right after them accepts.
 */
const addLyrics = (table: string) => `
ALTER TABLE ${table}
  ADD COLUMN lyrics_mode TEXT NOT NULL DEFAULT 'instrumental',
  ADD COLUMN lyrics_text TEXT NOT NULL DEFAULT '';
${addCheck(table, "lyrics", LYRICS)}`;

/**
 * Without the shape check, dropping NOT NULL would let any model go without seed or duration. The
 * check reads model_id and the lyrics columns, so those must exist first.
 */
const admitLyriaVariations = (table: string) => `
ALTER TABLE ${table} ALTER COLUMN seed DROP NOT NULL, ALTER COLUMN duration_seconds DROP NOT NULL;
${addCheck(table, "lyria_shape", LYRIA_VARIATION_SHAPE)}`;

/**
 * The old config shape is read from the catalog and wrapped in an OR, and INTO STRICT stops the
 * migration unless exactly one such constraint is found. Each song variation takes the model of
 * its newest 'stable-audio' job, with ties going to the higher id; one without such a job keeps
 * the default.
 */
export const lyriaGeneration: Migration = {
  id: "022_lyria_generation",
  description: "Lyria jobs, lyrics, and preferred cloud provider",
  sql: `
ALTER TABLE app_preferences ADD COLUMN default_cloud_generation_provider TEXT
  CONSTRAINT app_preferences_cloud_provider_check
  CHECK (default_cloud_generation_provider IN ('stability', 'gemini'));

ALTER TABLE inference_jobs
  ADD COLUMN lyrics_mode TEXT,
  ADD COLUMN lyrics_text TEXT,
  ADD COLUMN generated_text TEXT;
${replaceCheck("inference_jobs", "kind", "kind IN ('stable-audio', 'qwen', 'lyria')")}
${replaceCheck("inference_jobs", "execution_backend", IS_BACKEND)}
${replaceCheck("inference_jobs", "mcp_kind", MCP_KIND)}

-- The shapes of the other two kinds stay as they are; Lyria jobs get a check of their own.
DO $$
DECLARE
  earlier_shapes TEXT;
BEGIN
  SELECT pg_get_expr(conbin, conrelid) INTO STRICT earlier_shapes FROM pg_constraint
    WHERE conrelid = 'inference_jobs'::regclass AND conname = 'inference_jobs_config_shape_check';
  ALTER TABLE inference_jobs DROP CONSTRAINT inference_jobs_config_shape_check;
  EXECUTE format(
    'ALTER TABLE inference_jobs ADD CONSTRAINT inference_jobs_config_shape_check
       CHECK ((%s) OR (kind = %L AND execution_backend = %L))',
    earlier_shapes, 'lyria', 'gemini');
END $$;
${addCheck("inference_jobs", "lyria_shape", LYRIA_JOB_SHAPE)}

${addLyrics("sample_variations")}
${addLyrics("song_variations")}
${addLyrics("sample_presets")}
${addLyrics("song_presets")}

ALTER TABLE song_variations ADD COLUMN model_id TEXT NOT NULL DEFAULT 'stable-audio-3-medium';
UPDATE song_variations SET model_id = newest_jobs.model_id
FROM (
  SELECT DISTINCT ON (song_variation_id) song_variation_id, model_id FROM inference_jobs
  WHERE kind = 'stable-audio'
  ORDER BY song_variation_id, created_at DESC, id DESC
) AS newest_jobs
WHERE newest_jobs.song_variation_id = song_variations.id;

${admitLyriaVariations("sample_variations")}
${admitLyriaVariations("song_variations")}
${replaceCheck("song_variations", "duration_seconds", SONG_DURATION)}

${replaceCheck("sample_variations", "model_id", IS_SAMPLE_MODEL)}
${replaceCheck("sample_presets", "model_id", IS_SAMPLE_MODEL)}
${replaceCheck("sample_variations", "model_type", IS_SAMPLE_MODEL)}
${replaceCheck("sample_presets", "model_type", IS_SAMPLE_MODEL)}
${replaceCheck("song_presets", "model_id", IS_LARGE_MODEL)}
${replaceCheck("sample_presets", "model_duration", `${IS_LARGE_MODEL} OR duration_seconds <= 120`)}
`,
};
