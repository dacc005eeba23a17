import { createContext, useContext } from "react";
import { type AppThemeId, DEFAULT_APP_THEME } from "../../shared/app-theme";

export const AppThemeIdContext = createContext<AppThemeId>(DEFAULT_APP_THEME);
export const DarkThemeContext = createContext(false);

/** For what is drawn outside CSS, such as a canvas. Everything else reads the theme's tokens. */
export function useAppThemeId() {
  return useContext(AppThemeIdContext);
}

export function useIsDarkTheme() {
  return useContext(DarkThemeContext);
}
