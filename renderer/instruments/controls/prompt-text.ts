/*
 * Picks prompt colours from the theme, or from the caller's list if the theme has none.
 */
import type { AppThemeId } from "../../../shared/app-theme";
import { getThemeMode } from "../../../shared/themes/registry";

export const INVALID_PROMPT_TEXT =
  "Text prompts must contain 1 to 1,000 characters and no control characters.";

export function promptColorAt(
  theme: AppThemeId,
  fallbackColors: readonly string[],
  index: number,
  dark = false,
) {
  const colors = getThemeMode(theme, dark).promptColors ?? fallbackColors;
  // Wraps round: index 7 of 5 colours takes the third.
  return colors[index % colors.length];
}
