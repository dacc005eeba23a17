/*
 * Replaces the fixed list of themes with a pattern of 1 to 64 characters, beginning with a
 * lowercase letter.
 */
import { replaceCheck } from "./fragments";
import type { Migration } from "./migration";

export const themeRegistry: Migration = {
  id: "021_theme_registry",
  description:
    "Validate theme ID syntax in storage and registered themes at the application boundary",
  sql: replaceCheck("app_preferences", "theme", "theme ~ '^[a-z][a-z0-9-]{0,63}$'"),
};
