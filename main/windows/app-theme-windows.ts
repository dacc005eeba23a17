import { BrowserWindow, ipcMain } from "#desktop";
import type { AppThemeId } from "../../shared/app-theme";
import { CHANNELS } from "../../shared/bridge-channels";
import { sendToWindow } from "../frame/send-to-window";
import {
  getTrustedRenderer,
  THEME_RENDERER_ROLES,
  trustedRendererForWindow,
} from "../frame/trusted-renderers";
import { getAppTheme, onAppThemeChanged, tryThemeUpdate } from "../services/app-theme";
import { syncWindowBackgroundColors } from "./appearance";

export function registerAppThemeIpc() {
  ipcMain.handle(CHANNELS.getTheme, (event) => {
    getTrustedRenderer(event, THEME_RENDERER_ROLES);
    return getAppTheme();
  });
  onAppThemeChanged(deliverTheme);
}

export function deliverTheme(theme: AppThemeId, windows = BrowserWindow.getAllWindows()) {
  tryThemeUpdate(syncWindowBackgroundColors);
  for (const window of windows.filter(trustedRendererForWindow)) {
    tryThemeUpdate(() => sendToWindow(window, CHANNELS.themeChanged, theme));
  }
}
