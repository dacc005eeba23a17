// The theme ids stand apart from the token tables, so that a bridge script can check an id
// without carrying the tables. What a theme looks like is in `themes/registry`.
export const APP_THEME_IDS = ["tolmira", "stability", "candy"] as const;
export type AppThemeId = (typeof APP_THEME_IDS)[number];

export const DEFAULT_APP_THEME: AppThemeId = "tolmira";

/** Instrument windows always show this theme in its dark mode, whatever the user chose. */
export const INSTRUMENT_THEME: AppThemeId = "tolmira";

export function isAppTheme(value: unknown): value is AppThemeId {
  return APP_THEME_IDS.some((id) => id === value);
}
