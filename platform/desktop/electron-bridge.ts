import * as electron from "electron";
import type { DesktopBridge } from "./shell";

export const { contextBridge, ipcRenderer }: DesktopBridge = electron;
