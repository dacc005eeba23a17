import * as electron from "electron";
import type * as Shell from "./shell";

// Electron takes any application that is started as `electron <folder>` for unpackaged. It also names
// its own resources then, and so ours are found by the application's folder.
Reflect.defineProperty(electron.app, "isPackaged", { value: true });

// The host holds every quit until it has stopped safely, which would call off the system's restart
// if that weren't held as well.
const systemEvents: NodeJS.EventEmitter = electron.powerMonitor;
systemEvents.on("shutdown", (event) => {
  event.preventDefault();
  electron.app.quit();
});

// This assignment is the proof that Electron's own classes satisfy the port.
const desktop: Shell.DesktopShell = {
  ...electron,
  resourcesPath: electron.app.getAppPath(),
  usesSystemNotifications: true,
};

export const { app, BrowserWindow, clipboard, dialog, ipcMain, Menu, nativeTheme } = desktop;
export const { Notification, resourcesPath, safeStorage, screen, session, shell } = desktop;
export const { usesSystemNotifications } = desktop;

export type * from "./shell";
export type BrowserWindow = Shell.BrowserWindow;
export type Menu = Shell.Menu;
export type Notification = Shell.Notification;
