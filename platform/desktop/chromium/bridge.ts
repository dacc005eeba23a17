import type { DesktopBridge } from "../shell";

// The shell runs a bridge script inside a function that has this parameter: see `page-script.ts`.
declare const desktopBridge: DesktopBridge;

export const { contextBridge, ipcRenderer } = desktopBridge;
