import { EventEmitter } from "node:events";
import type { Menu, MenuItemConstructorOptions } from "../shell";
import { MENU_ROLES } from "./menu-roles";
import type { MenuEntry } from "./page/messages";
import type { Surface } from "./surface";

export const menuEvents = new EventEmitter<{ changed: []; quit: [] }>().setMaxListeners(0);

let applicationMenu: ChromiumMenu | null = null;
let lastKey = 0;

export class ChromiumMenu implements Menu {
  static buildFromTemplate(template: MenuItemConstructorOptions[]) {
    return new ChromiumMenu(buildItems(template));
  }

  static setApplicationMenu(menu: ChromiumMenu | null) {
    applicationMenu = menu;
    menuEvents.emit("changed");
  }

  static getApplicationMenu() {
    return applicationMenu;
  }

  private constructor(private readonly items: MenuItem[]) {}

  getMenuItemById(id: string) {
    return everyItem(this.items).find((item) => item.options.id === id) ?? null;
  }

  /** The menu as a page draws it. */
  describe(): MenuEntry[] {
    return this.items.map((item) => item.describe());
  }

  /** Runs the item that was chosen in the given window. */
  choose(key: number, surface: Surface) {
    const item = everyItem(this.items).find((candidate) => candidate.key === key);
    if (!item?.enabled) return;
    const { role, click } = item.options;
    if (role === "quit") menuEvents.emit("quit");
    else if (role) MENU_ROLES[role]?.run?.(surface);
    else click?.();
  }
}

class MenuItem {
  readonly key = ++lastKey;
  readonly children: MenuItem[] | undefined;
  #enabled: boolean;

  constructor(readonly options: MenuItemConstructorOptions) {
    this.#enabled = options.type !== "separator" && options.enabled !== false;
    this.children = options.submenu && buildItems(options.submenu);
  }

  get enabled() {
    return this.#enabled;
  }

  set enabled(enabled) {
    if (enabled === this.#enabled) return;
    this.#enabled = enabled;
    menuEvents.emit("changed");
  }

  describe(): MenuEntry {
    const { role, label, accelerator, registerAccelerator = true } = this.options;
    const shortcut = accelerator === undefined ? undefined : parseAccelerator(accelerator);
    return {
      key: this.key,
      role,
      label,
      enabled: this.#enabled,
      shortcut: shortcut && { ...shortcut, isTaken: registerAccelerator },
      entries: this.children?.map((child) => child.describe()),
    };
  }
}

/** Leaves out the roles that a browser has no means for, and the separators they leave bare. */
function buildItems(template: MenuItemConstructorOptions[]): MenuItem[] {
  const isItem = (options?: MenuItemConstructorOptions) => options && options.type !== "separator";
  return template
    .filter(({ role }) => !role || MENU_ROLES[role])
    .filter((options, index, all) => isItem(options) || (index > 0 && isItem(all[index + 1])))
    .filter((options, index) => isItem(options) || index > 0)
    .map((options) => new MenuItem({ ...(options.role && MENU_ROLES[options.role]), ...options }));
}

function everyItem(items: MenuItem[]): MenuItem[] {
  return items.flatMap((item) => [item, ...everyItem(item.children ?? [])]);
}

function parseAccelerator(accelerator: string) {
  const isMac = process.platform === "darwin";
  const text = accelerator.replace("CmdOrCtrl", isMac ? "Cmd" : "Ctrl");
  const keys = text.toLowerCase().split("+");
  return {
    text,
    key: keys.at(-1) ?? "",
    ctrlKey: keys.includes("ctrl"),
    metaKey: keys.includes("cmd"),
    altKey: keys.includes("alt"),
    shiftKey: keys.includes("shift"),
  };
}
