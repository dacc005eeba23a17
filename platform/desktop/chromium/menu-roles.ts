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
  undo: editing("Undo", "undo", "CmdOrCtrl+Z"),
  redo: editing("Redo", "redo", "CmdOrCtrl+Shift+Z"),
  cut: editing("Cut", "cut", "CmdOrCtrl+X"),
  copy: editing("Copy", "copy", "CmdOrCtrl+C"),
  paste: editing("Paste", "paste", "CmdOrCtrl+V"),
  selectAll: editing("Select All", "selectAll", "CmdOrCtrl+A"),
  reload: {
    label: "Reload",
    accelerator: "CmdOrCtrl+R",
    run: ({ page }) => page.tell("Page.reload"),
  },
  togglefullscreen: toggling("Toggle Full Screen", "fullscreen"),
  minimize: toggling("Minimize", "minimized"),
  zoom: toggling("Zoom", "maximized"),
};

function editing(label: string, command: string, accelerator: string): Role {
  return {
    label,
    accelerator,
    // The field that has the focus knows these keys.
    registerAccelerator: false,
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
