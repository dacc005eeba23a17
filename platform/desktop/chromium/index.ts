import type * as Shell from "../shell";
import { application } from "./application";
import { ChromiumWindow } from "./browser-window";
import { dialogs } from "./dialogs";
import { ipc } from "./ipc";
import { installation } from "./locations";
import { ChromiumMenu } from "./menu";
import { colorScheme } from "./native-theme";
import { ChromiumNotification } from "./notification";
import { stringEncryption } from "./safe-storage";
import { defaultSession, getPrimaryDisplay, openExternal, writeText } from "./system";

const desktop: Shell.DesktopShell = {
  app: application,
  BrowserWindow: ChromiumWindow,
  clipboard: { writeText },
  dialog: dialogs,
  ipcMain: ipc,
  Menu: ChromiumMenu,
  nativeTheme: colorScheme,
  Notification: ChromiumNotification,
  resourcesPath: installation.resourcesPath,
  safeStorage: stringEncryption,
  screen: { getPrimaryDisplay },
  session: { defaultSession },
  shell: { openExternal },
  usesSystemNotifications: false,
};

export const { app, BrowserWindow, clipboard, dialog, ipcMain, Menu, nativeTheme } = desktop;
export const { Notification, resourcesPath, safeStorage, screen, session, shell } = desktop;
export const { usesSystemNotifications } = desktop;

export type * from "../shell";
export type BrowserWindow = Shell.BrowserWindow;
export type Menu = Shell.Menu;
export type Notification = Shell.Notification;
