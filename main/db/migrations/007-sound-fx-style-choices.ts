/*
 * Turns free-text style on sound effect variations and presets into a required choice of four
 * values, dropping conflicting checks before rewriting rows.
 */
import { addCheck, advancedTextRule, dropCheck } from "./fragments";
import type { Migration } from "./migration";

const SIMPLE_SHAPE = `
  generation_mode = 'advanced'
  OR (num_nonnulls(mood, production, recording_medium) = 0 AND cardinality(effects) = 0)`;

const PRESET_TEXTS = {
  mood: 4000,
  production: 4000,
  recording_medium: 4000,
  effects: 4000,
  seed: 32,
};

/**
 * Trims and lowercases first, so ' Cinematic ' becomes 'cinematic'; NULL and unrecognized text
 * become 'auto'. Rows must be converted before NOT NULL and the check are applied.
 */
const narrowStyleToChoices = (table: string) => `
UPDATE ${table} SET style = CASE
  WHEN lower(btrim(style)) IN ('natural', 'cinematic', 'designed') THEN lower(btrim(style))
  ELSE 'auto'
END;
ALTER TABLE ${table} ALTER COLUMN style SET DEFAULT 'auto', ALTER COLUMN style SET NOT NULL;
${addCheck(table, "style", "style IN ('auto', 'natural', 'cinematic', 'designed')")}`;

/**
 * The old simple_shape check required a NULL style in simple mode, so writing 'auto' would violate
 * it.
 */
export const soundFxStyleChoices: Migration = {
  id: "007_sound_fx_style_choices",
  description: "Use fixed Sound FX style choices in every generation mode",
  sql: `
${dropCheck("sound_fx_variations", "simple_shape")}
${narrowStyleToChoices("sound_fx_variations")}
${addCheck("sound_fx_variations", "simple_shape", SIMPLE_SHAPE)}

${dropCheck("sound_fx_presets", "advanced_text")}
ALTER TABLE sound_fx_presets RENAME COLUMN advanced_style TO style;
${narrowStyleToChoices("sound_fx_presets")}
${addCheck("sound_fx_presets", "advanced_text", advancedTextRule(PRESET_TEXTS))}
`,
};
