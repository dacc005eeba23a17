/*
 * Creates a preferences table that can hold one row only, and inserts that row at once so later
 * migrations can update it.
 */
import type { Migration } from "./migration";

export const appTheme: Migration = {
  id: "015_app_theme",
  description: "Persist the application visual theme independently of color mode",
  sql: `
CREATE TABLE app_preferences (
  id INTEGER PRIMARY KEY CONSTRAINT app_preferences_singleton_check CHECK (id = 1),
  theme TEXT NOT NULL DEFAULT 'tolmira' CHECK (theme IN ('tolmira', 'stability'))
);
INSERT INTO app_preferences (id, theme) VALUES (1, 'tolmira');
`,
};
