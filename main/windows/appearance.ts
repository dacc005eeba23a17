import { BrowserWindow, nativeTheme } from "#desktop";
import { INSTRUMENT_THEME } from "../../shared/app-theme";
import type { Appearance } from "../../shared/settings";
import { appThemeBackgroundColor } from "../../shared/themes/registry";
import { trustedRendererForWindow } from "../frame/trusted-renderers";
import { getAppTheme } from "../services/app-theme";
import { getSetting, onSettingsWritten } from "../storage/settings";

/** Instrument windows stay dark whatever the appearance. */
export const instrumentBackgroundColor = appThemeBackgroundColor(INSTRUMENT_THEME, true);

let following = false;

/** From the first call on, the windows follow the stored appearance and the system's. */
export function applyAppearance(appearance: Appearance = getSetting("appearance")) {
  nativeTheme.themeSource = appearance;
  syncWindowBackgroundColors();
  if (following) return;
  following = true;
  nativeTheme.on("updated", syncWindowBackgroundColors);
  onSettingsWritten((written) => {
    if (written.appearance) applyAppearance(written.appearance);
  });
}

export function appearanceBackgroundColor() {
  return appThemeBackgroundColor(getAppTheme(), nativeTheme.shouldUseDarkColors);
}

export function syncWindowBackgroundColors() {
  const color = appearanceBackgroundColor();
  for (const window of BrowserWindow.getAllWindows()) {
    if (window.isDestroyed()) continue;
    if (trustedRendererForWindow(window)?.role.startsWith("instrument:")) continue;
    window.setBackgroundColor(color);
  }
}
