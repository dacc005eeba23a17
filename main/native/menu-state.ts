import { BrowserWindow, Menu } from "#desktop";
import { isOneOf } from "../../shared/guards";
import { ALL_MENU_ACTIONS, type MenuAction } from "../../shared/menu-actions";

// There is one menu for all windows. It offers what the page of the focused one can do.
const menuActionsByWindow = new Map<BrowserWindow, readonly MenuAction[]>();

export function trackWindowMenuState(window: BrowserWindow, initial: readonly MenuAction[]) {
  menuActionsByWindow.set(window, initial);
  window.on("focus", () => applyMenuState(window));
  window.on("closed", () => {
    menuActionsByWindow.delete(window);
    applyMenuState(BrowserWindow.getFocusedWindow());
  });
}

/** Takes a page's word for what it can do now. */
export function declareMenuActions(window: BrowserWindow, actions: unknown) {
  if (!Array.isArray(actions) || !actions.every((action) => isOneOf(action, ALL_MENU_ACTIONS))) {
    throw new Error("Menu actions are invalid");
  }
  menuActionsByWindow.set(window, [...new Set(actions)]);
  if (window.isFocused()) applyMenuState(window);
}

export function forgetMenuStates() {
  menuActionsByWindow.clear();
}

function applyMenuState(window: BrowserWindow | null) {
  const enabled = (window && menuActionsByWindow.get(window)) ?? [];
  for (const action of ALL_MENU_ACTIONS) {
    const item = Menu.getApplicationMenu()?.getMenuItemById(action);
    if (item) item.enabled = enabled.includes(action);
  }
}
