import { contextBridge } from "#desktop/bridge";
import { isAppTheme } from "../shared/app-theme";
import type { AppThemeBridge } from "../shared/bridge";
import { CHANNELS } from "../shared/bridge-channels";
import { ask, subscription } from "./host-messages";

export function exposeAppThemeBridge() {
  contextBridge.exposeInMainWorld("tolmiraTheme", {
    async getTheme() {
      const theme = await ask(CHANNELS.getTheme);
      if (!isAppTheme(theme)) throw new Error("Invalid application theme response.");
      return theme;
    },
    onThemeChanged: subscription(CHANNELS.themeChanged, isAppTheme),
  } satisfies AppThemeBridge);
}
