/*
 * Adds the analytics switch to the preferences row, on for existing rows as well.
 */
import type { Migration } from "./migration";

export const usageAnalytics: Migration = {
  id: "026_usage_analytics",
  description: "Persist the anonymous usage analytics preference",
  sql: "ALTER TABLE app_preferences ADD COLUMN analytics_enabled BOOLEAN NOT NULL DEFAULT true;",
};
