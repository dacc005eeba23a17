/*
 * Checks the menu template and the state of its items. Some tests flatten the template and call a
 * click handler directly, which covers what a choice does without a native menu. The last one
 * builds a real menu from the template, then drives focus, declarations and window destruction to
 * see which items are enabled. Fake windows stand in for native ones, and their emitted events
 * take the place of the user changing focus.
 */
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { Menu, type MenuItemConstructorOptions } from "#desktop";
import { ALL_MENU_ACTIONS } from "../../shared/menu-actions";
import { applicationState } from "../frame/application-state";
import { fakeWindow } from "../frame/testing/fake-window";
import { loggedErrors } from "../frame/testing/logged-errors";
import { menuTemplate } from "./menu";
import { declareMenuActions, trackWindowMenuState } from "./menu-state";

const commands = {
  openAbout: vi.fn(),
  checkForUpdates: vi.fn(),
  openDocumentation: vi.fn(),
  showWhatsNew: vi.fn(),
  sendFeedback: vi.fn(),
};

/**
 * Puts each item before its own submenu's items, so nested entries can be searched by label or
 * role in one list.
 */
const flatten = (items: MenuItemConstructorOptions[]): MenuItemConstructorOptions[] =>
  items.flatMap((item) => [item, ...flatten(item.submenu ?? [])]);

function choose(label: string) {
  flatten(menuTemplate(commands, { isMac: true }))
    .find((item) => item.label === label)
    ?.click?.();
}

describe("the menu", () => {
  it("offers one Quit on every platform, and Reload only in development", () => {
    const roles = (isMac: boolean, packaged: boolean) =>
      flatten(menuTemplate(commands, { isMac, packaged }))
        .map(({ role }) => role)
        .filter((role) => role === "quit" || role === "viewMenu" || role === "reload");
    // On macOS the role comes from the application menu, elsewhere from the end of File.
    expect(roles(true, true)).toEqual(["quit"]);
    expect(roles(false, true)).toEqual(["quit"]);
    expect(roles(false, false)).toEqual(["quit", "viewMenu"]);
  });

  it("runs a command after the click, and logs its failure", async () => {
    const log = loggedErrors();
    commands.checkForUpdates.mockRejectedValue(new Error("No window"));
    choose("Check for Updates…");
    // The command is started from a promise callback, so it cannot have run yet on this
    // synchronous line.
    expect(commands.checkForUpdates).not.toHaveBeenCalled();
    await expect.poll(() => log[0]).toContain("Opening updates Error: No window");
  });

  it("sends an action to the main page when no window has focus, and else drops it", () => {
    const window = fakeWindow();
    applicationState.mainWindow = window;
    onTestFinished(() => {
      applicationState.mainWindow = null;
    });
    choose("Close");
    expect(window.isDestroyed()).toBe(false);
    window.destroy();
    choose("Save");
    // Close reaches the main page as a message and leaves the window open, while Save finds no
    // live window after the destroy and adds no second call.
    expect(window.webContents.send.mock.calls).toEqual([["menu-action", "close"]]);
  });
});

it("enables what the focused window's page has declared", () => {
  const menu = Menu.buildFromTemplate(menuTemplate(commands));
  Menu.setApplicationMenu(menu);
  const enabled = () => ALL_MENU_ACTIONS.filter((id) => menu.getMenuItemById(id)?.enabled);
  const [main, about] = [fakeWindow(), fakeWindow()];
  trackWindowMenuState(main, []);
  trackWindowMenuState(about, ["close"]);

  about.emit("focus");
  // The main window is not focused here, so its declaration must be kept without changing the
  // menu, which still shows the other window's.
  declareMenuActions(main, ["print", "save", "save"]);
  expect(enabled()).toEqual(["close"]);

  main.isFocused.mockReturnValue(true);
  for (const invalid of [["check-for-updates"], "save"]) {
    expect(() => declareMenuActions(main, invalid)).toThrow("Menu actions are invalid");
  }
  main.emit("focus");
  // The refused declarations left the earlier one intact. The order is that of ALL_MENU_ACTIONS,
  // which is being filtered, and the repeated "save" has no effect.
  expect(enabled()).toEqual(["save", "print"]);
  declareMenuActions(main, ["new-tone"]);
  expect(enabled()).toEqual(["new-tone"]);

  main.destroy();
  expect(enabled()).toEqual([]);
});
