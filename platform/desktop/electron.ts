import * as electron from "electron";
import type * as Shell from "./shell";

// This assignment is the proof that Electron's own classes satisfy the port.
const desktop: Shell.DesktopShell = {
  ...electron,
  resourcesPath: process.resourcesPath,
  usesSystemNotifications: true,
};

export const { app, BrowserWindow, clipboard, dialog, ipcMain, Menu, nativeTheme } = desktop;
export const { Notification, resourcesPath, safeStorage, screen, session, shell } = desktop;
export const { usesSystemNotifications } = desktop;

export type * from "./shell";
export type BrowserWindow = Shell.BrowserWindow;
export type Menu = Shell.Menu;
export type Notification = Shell.Notification;
