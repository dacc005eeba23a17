/*
 * Indexes sound_fx_tag_assignments by tag_id, because its primary key leads with
 * sound_fx_project_id.
 */
import type { Migration } from "./migration";

export const soundFxTagAssignmentIndex: Migration = {
  id: "006_sound_fx_tag_assignment_index",
  description: "Index Sound FX tag assignment lookups by tag",
  sql: "CREATE INDEX sound_fx_tag_assignments_tag_idx ON sound_fx_tag_assignments (tag_id);",
};
