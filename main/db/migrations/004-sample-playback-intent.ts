/*
 * Adds playback_intent to sample variations, where it stays optional, and to sample presets, where
 * it becomes required.
 */
import { addCheck } from "./fragments";
import type { Migration } from "./migration";

/**
 * The preset column starts nullable so existing rows can be filled before SET NOT NULL: an 'sfx'
 * preset becomes 'one-shot', a 'music' preset 'loop'.
 */
export const samplePlaybackIntent: Migration = {
  id: "004_sample_playback_intent",
  description: "Persist whether a sample was asked for as a loop or a one-shot",
  sql: `
-- Variations made so far were asked for as neither, and keep NULL.
ALTER TABLE sample_variations
  ADD COLUMN playback_intent TEXT CHECK (playback_intent IN ('one-shot', 'loop'));

ALTER TABLE sample_presets ADD COLUMN playback_intent TEXT;
UPDATE sample_presets
  SET playback_intent = CASE generation_type WHEN 'sfx' THEN 'one-shot' ELSE 'loop' END;
ALTER TABLE sample_presets ALTER COLUMN playback_intent SET NOT NULL;
${addCheck("sample_presets", "playback_intent", "playback_intent IN ('one-shot', 'loop')")}
`,
};
