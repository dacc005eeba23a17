/*
 * Builds the application's menu as a template and decides what a click on each item does. Items
 * are of two kinds: commands, which run a function handed in by the caller, and page actions,
 * which are sent as a message to the page of a window. Page actions start disabled and carry their
 * action as the item's id, by which they can be found and enabled later. The window is worked out
 * at the moment of the click, so the template holds no reference to one.
 */
import { app, BrowserWindow, type MenuItemConstructorOptions as MenuItem } from "#desktop";
import { CHANNELS } from "../../shared/bridge-channels";
import type { MenuAction } from "../../shared/menu-actions";
import { APPLICATION_NAME } from "../frame/application-identity";
import { liveMainWindow } from "../frame/application-state";
import { reportDiagnosticError } from "../frame/diagnostics";
import { hasLivePage, sendToWindow } from "../frame/send-to-window";
import { trustedRendererForWindow } from "../frame/trusted-renderers";

/**
 * The result is ignored, but a returned promise is followed so that its rejection is reported.
 */
type Command = () => unknown;

interface MenuCommands {
  openAbout: Command;
  checkForUpdates: Command;
  openDocumentation: Command;
  showWhatsNew: Command;
  sendFeedback: Command;
}

const SEPARATOR: MenuItem = { type: "separator" };

// The standard View menu less Reload, which would leave the page without asking it.
const PACKAGED_VIEW_MENU: MenuItem = {
  label: "View",
  submenu: [
    { role: "resetZoom" },
    { role: "zoomIn" },
    { role: "zoomOut" },
    SEPARATOR,
    { role: "togglefullscreen" },
  ],
};

/**
 * Both options fall back to the running platform and packaging separately, so a caller can
 * override one, or leave out the whole argument.
 */
export function menuTemplate(
  commands: MenuCommands,
  { isMac = process.platform === "darwin", packaged = app.isPackaged } = {},
): MenuItem[] {
  // The same item object goes into the application menu and the File menu, so on macOS it appears
  // in both.
  const about = command("About Tolmira", "Opening About window", commands.openAbout);

  const applicationMenu: MenuItem = {
    label: APPLICATION_NAME,
    submenu: [
      about,
      command("Check for Updates…", "Opening updates", commands.checkForUpdates),
      SEPARATOR,
      { role: "services" },
      SEPARATOR,
      { role: "hide" },
      { role: "hideOthers" },
      { role: "unhide" },
      SEPARATOR,
      { role: "quit" },
    ],
  };

  // These items carry an id that other code looks up with getMenuItemById, so an id has to stay
  // unique within the template.
  const fileMenu: MenuItem = {
    label: "File",
    submenu: [
      pageAction("new-song", "New Song", "CmdOrCtrl+N"),
      pageAction("new-sample", "New Sample", "CmdOrCtrl+Shift+N"),
      pageAction("new-sound-fx", "New Sound FX"),
      pageAction("new-tone", "New Tone"),
      SEPARATOR,
      pageAction("save", "Save", "CmdOrCtrl+S"),
      pageAction("print", "Print", "CmdOrCtrl+P"),
      SEPARATOR,
      pageAction("close", "Close", "CmdOrCtrl+W"),
      SEPARATOR,
      about,
      ...(isMac ? [] : [SEPARATOR, { role: "quit" } as const]),
    ],
  };

  const helpMenu: MenuItem = {
    role: "help",
    submenu: [
      command(
        "Documentation",
        "Opening Documentation window from the native menu",
        commands.openDocumentation,
      ),
      command("What's New", "Showing What's New", commands.showWhatsNew),
      SEPARATOR,
      command(
        "Send Feedback…",
        "Opening feedback window from the native menu",
        commands.sendFeedback,
      ),
    ],
  };

  // The application menu has to come first, as macOS takes the first menu for the one named after
  // the application. Elsewhere it is left out, and File supplies Quit instead.
  return [
    ...(isMac ? [applicationMenu] : []),
    fileMenu,
    { role: "editMenu" },
    packaged ? PACKAGED_VIEW_MENU : { role: "viewMenu" },
    { role: "windowMenu" },
    helpMenu,
  ];
}

/** Runs after the click has returned, so that a slow command never holds up the menu. */
export function runMenuCommand(context: string, run: Command) {
  // Starting the chain with a resolved promise puts `run` inside it, so a synchronous throw ends
  // in the same catch as a rejection.
  Promise.resolve()
    .then(run)
    .catch((error) => reportDiagnosticError(context, error));
}

function command(label: string, context: string, run: Command): MenuItem {
  return { label, click: () => runMenuCommand(context, run) };
}

/** An item that a page performs. It is disabled until the focused page declares it. */
function pageAction(id: MenuAction, label: string, accelerator?: string): MenuItem {
  return { id, label, accelerator, enabled: false, click: () => performAction(id) };
}

function performAction(action: MenuAction) {
  // Resolved on each click, since focus may have moved or the window may be gone since the menu
  // was built. With no target or no live page the action is dropped silently.
  const target = resolveMenuTarget();
  if (!target || !hasLivePage(target.window)) return;
  // A focused window other than the main one is closed directly. The main window's page gets
  // "close" as a message instead, and so decides what happens.
  if (action === "close" && target.closeNatively) target.window.close();
  else sendToWindow(target.window, CHANNELS.menuAction, action);
}

function resolveMenuTarget() {
  const focused = trustedRendererForWindow(BrowserWindow.getFocusedWindow());
  // Focus wins over the main window, whichever trusted window has it. For example, Save chosen
  // while a secondary window is focused goes to that window's page.
  if (focused) return { window: focused.window, closeNatively: focused.role !== "main" };
  // Reached when no trusted window has focus. Close must then go through the main page, hence
  // `closeNatively` is false.
  const window = liveMainWindow();
  return window && { window, closeNatively: false };
}
