import { type AppThemeId, DEFAULT_APP_THEME, isAppTheme } from "../../shared/app-theme";
import { readAppPreferences, saveAppPreferences } from "./app-preferences";

type ThemeListener = (theme: AppThemeId) => void;

let currentTheme = DEFAULT_APP_THEME;
const listeners = new Set<ThemeListener>();

export function getAppTheme(): AppThemeId {
  return currentTheme;
}

export async function initializeAppTheme() {
  const stored = (await readAppPreferences())?.theme;
  if (!isAppTheme(stored)) throw new Error("Invalid application theme preference.");
  currentTheme = stored;
}

/** Stores the theme and then tells the listeners, also when it is the current one already. */
export async function setAppTheme(next: unknown) {
  if (!isAppTheme(next)) throw new Error("Invalid application theme.");
  const saved = await saveAppPreferences({ theme: next });
  if (!saved) throw new Error("Application theme preference is missing.");

  currentTheme = next;
  for (const listener of listeners) tryThemeUpdate(() => listener(next));
}

export function onAppThemeChanged(listener: ThemeListener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** The theme is saved by now, so one window's trouble neither fails the change nor stops it. */
export function tryThemeUpdate(update: () => void) {
  try {
    update();
  } catch (error) {
    console.error("[theme] Could not update a window after saving the theme.", error);
  }
}
