/*
 * Adds cover_revision to tolmira_projects; gen_random_uuid() is volatile, so existing rows get
 * separate values.
 */
import type { Migration } from "./migration";

export const tolmiraProjectCoverRevision: Migration = {
  id: "010_tolmira_project_cover_revision",
  description: "Track durable Project cover revisions",
  sql: `
ALTER TABLE tolmira_projects ADD COLUMN cover_revision UUID NOT NULL DEFAULT gen_random_uuid();
`,
};
