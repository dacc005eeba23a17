/*
 * Looks up themes by id, and from there the mode and the native window's background. Each lookup
 * goes through getThemeDefinition, so an unknown id throws instead of falling back to a default.
 */
import type { AppThemeId } from "../app-theme";
import { candyTheme } from "./candy";
import { stabilityTheme } from "./stability";
import { tolmiraTheme } from "./tolmira";

/** In the order of the choices in Settings. */
export const APP_THEME_REGISTRY = [tolmiraTheme, stabilityTheme, candyTheme] as const;

/**
 * Follows the registry's order, which must equal that of APP_THEME_IDS.
 */
export const APP_THEMES = APP_THEME_REGISTRY.map(({ id, label }) => ({ value: id, label }));

export function getThemeDefinition(theme: AppThemeId) {
  const definition = APP_THEME_REGISTRY.find(({ id }) => id === theme);
  if (!definition) throw new Error("Unknown application theme.");
  return definition;
}

export function getThemeMode(theme: AppThemeId, dark: boolean) {
  return getThemeDefinition(theme)[dark ? "dark" : "light"];
}

export function appThemeBackgroundColor(theme: AppThemeId, dark: boolean) {
  return getThemeMode(theme, dark).nativeBackground;
}
