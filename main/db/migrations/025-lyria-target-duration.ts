/*
 * Adds an optional target duration, apart from duration_seconds, to variations, presets and jobs.
 */
import type { Migration } from "./migration";

/**
 * Existing rows get NULL, which fits any model. A target of 60 passes with 'lyria-3.5' and fails
 * with another model, and 381 always fails.
 */
const addTargetDuration = (table: string) => `
ALTER TABLE ${table} ADD COLUMN target_duration_seconds INTEGER
  CONSTRAINT ${table}_target_duration_check CHECK (
    target_duration_seconds IS NULL
    OR (model_id = 'lyria-3.5' AND target_duration_seconds BETWEEN 1 AND 380)
  );`;

export const lyriaTargetDuration: Migration = {
  id: "025_lyria_target_duration",
  description: "Persist approximate Lyria 3.5 duration separately from actual audio length",
  sql: `
${addTargetDuration("sample_variations")}
${addTargetDuration("song_variations")}
${addTargetDuration("sample_presets")}
${addTargetDuration("song_presets")}
${addTargetDuration("inference_jobs")}
`,
};
