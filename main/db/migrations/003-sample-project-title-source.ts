/*
 * Adds to sample_projects the same title source column that migration 005 gives sound_fx_projects.
 */
import { TITLE_SOURCE_COLUMN } from "./fragments";
import type { Migration } from "./migration";

export const sampleProjectTitleSource: Migration = {
  id: "003_sample_project_title_source",
  description: "Track manual and generated sample titles",
  sql: `ALTER TABLE sample_projects ADD COLUMN ${TITLE_SOURCE_COLUMN};`,
};
