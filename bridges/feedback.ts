// The bridge script of the Feedback window.
import { contextBridge } from "#desktop/bridge";
import type { ElectronApi } from "../shared/bridge";
import { CHANNELS } from "../shared/bridge-channels";
import { ask } from "./host-messages";
import { exposeAppThemeBridge } from "./theme-bridge";

contextBridge.exposeInMainWorld("electronAPI", {
  getApiSession: () => ask(CHANNELS.getApiSession),
} satisfies Partial<ElectronApi>);
exposeAppThemeBridge();
