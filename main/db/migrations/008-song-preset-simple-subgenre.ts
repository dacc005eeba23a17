/*
 * Adds simple_subgenre_id to song_presets; the 'surprise' default gives existing rows a value that
 * satisfies NOT NULL.
 */
import type { Migration } from "./migration";

export const songPresetSimpleSubgenre: Migration = {
  id: "008_song_preset_simple_subgenre",
  description: "Persist the selected Simple Song subgenre in presets",
  sql: `
ALTER TABLE song_presets ADD COLUMN simple_subgenre_id TEXT NOT NULL DEFAULT 'surprise'
  CHECK (char_length(simple_subgenre_id) BETWEEN 1 AND 64);
`,
};
