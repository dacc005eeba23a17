import type { MenuItemConstructorOptions, MenuRole } from "../shell";
import type { Surface, WindowState } from "./surface";

type Role = MenuItemConstructorOptions & { run?: (surface: Surface) => void };

const separator = { type: "separator" } as const;

/** The standard items that a browser can serve. Zooming stays with the browser's own shortcuts. */
export const MENU_ROLES: Partial<Record<MenuRole, Role>> = {
  editMenu: {
    label: "Edit",
    submenu: [
      { role: "undo" },
      { role: "redo" },
      separator,
      { role: "cut" },
      { role: "copy" },
      { role: "paste" },
      { role: "selectAll" },
    ],
  },
  viewMenu: {
    label: "View",
    submenu: [{ role: "reload" }, separator, { role: "togglefullscreen" }],
  },
  windowMenu: { label: "Window", submenu: [{ role: "minimize" }, { role: "zoom" }] },
  help: { label: "Help" },
  quit: { label: "Quit", accelerator: "CmdOrCtrl+Q" },
  undo: editing("Undo", "undo"),
  redo: editing("Redo", "redo"),
  cut: editing("Cut", "cut"),
  copy: editing("Copy", "copy"),
  paste: editing("Paste", "paste"),
  selectAll: editing("Select All", "selectAll"),
  reload: {
    label: "Reload",
    accelerator: "CmdOrCtrl+R",
    run: ({ page }) => page.tell("Page.reload"),
  },
  togglefullscreen: toggling("Toggle Full Screen", "fullscreen"),
  minimize: toggling("Minimize", "minimized"),
  zoom: toggling("Zoom", "maximized"),
};

function editing(label: string, command: string): Role {
  return {
    label,
    run: ({ page }) =>
      page.tell("Input.dispatchKeyEvent", { type: "keyDown", commands: [command] }),
  };
}

function toggling(label: string, state: WindowState): Role {
  return {
    label,
    run: (surface) =>
      surface.readState().then(
        (current) => surface.setState(current === state ? "normal" : state),
        () => {},
      ),
  };
}
