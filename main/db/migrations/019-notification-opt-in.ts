/*
 * Turns the default off and clears the preference only where onboarding is unfinished, so a
 * finished setup keeps its choice.
 */
import type { Migration } from "./migration";

export const notificationOptIn: Migration = {
  id: "019_notification_opt_in",
  description: "Start notification setup with an explicit opt-in during onboarding",
  sql: `
ALTER TABLE app_preferences ALTER COLUMN notifications_enabled SET DEFAULT false;
UPDATE app_preferences SET notifications_enabled = false WHERE onboarding_completed_at IS NULL;
`,
};
