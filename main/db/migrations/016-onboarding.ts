/*
 * Adds a nullable time to the preferences row, where NULL means that setup isn't finished.
 */
import type { Migration } from "./migration";

export const onboarding: Migration = {
  id: "016_onboarding",
  description: "Record completed first-run setup",
  sql: "ALTER TABLE app_preferences ADD COLUMN onboarding_completed_at TIMESTAMPTZ;",
};
