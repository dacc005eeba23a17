import { EventEmitter } from "node:events";
import type { BrowserWindow, BrowserWindowConstructorOptions } from "../shell";
import { rememberGround } from "./blank-page";
import { browser, type Size } from "./browser";
import { guardCloseButton } from "./close-guard";
import { emitCancellable } from "./events";
import { ChromiumMenu, menuEvents } from "./menu";
import { colorScheme } from "./native-theme";
import type { WindowMessage } from "./page/messages";
import { Surface } from "./surface";
import { switches } from "./switches";
import { ChromiumWebContents } from "./web-contents";

let lastId = 0;

/** An application window. The browser can't hide one. */
export class ChromiumWindow extends EventEmitter implements BrowserWindow {
  static getAllWindows = () => windowList.all();
  static getFocusedWindow = () => windowList.focused;

  readonly id = ++lastId;
  readonly webContents: ChromiumWebContents;
  readonly #opening: Promise<Surface>;
  readonly #leastSize: Size;
  /** The page's colours, for the panels that open over it. */
  look = "";
  #title: string;
  #isMinimized = false;

  constructor(options: BrowserWindowConstructorOptions) {
    super();
    const { width = 800, height = 600, title = "", backgroundColor, show = true } = options;
    this.#title = title;
    this.#leastSize = { width: options.minWidth ?? 0, height: options.minHeight ?? 0 };
    this.#opening = browser.openSurface(backgroundColor);
    this.webContents = new ChromiumWebContents(this.#opening, options.webPreferences?.preload);
    this.webContents.on("window-message", (message) => this.#receive(message));
    for (const name of ["unresponsive", "responsive"])
      this.webContents.on(name, () => this.emit(name));
    menuEvents.on("changed", this.#sendMenu);

    // A place that was worked out from a guess at the screen is worth less than the centre.
    const bounds = Surface.hasSeenWorkArea ? options : { width, height };
    this.withSurface((surface) => {
      surface.place(bounds);
      // The browser closes a loading or crashed page without asking: too late to cancel, but said.
      surface.page.once("detached", () => {
        this.close();
        this.destroy();
      });
      if (!switches.headless) guardCloseButton(surface, () => this.close());
      if (show) windowList.noteFocus(this);
    });
    windowList.add(this);
    if (backgroundColor) this.setBackgroundColor(backgroundColor);
  }

  loadURL = (url: string) => this.webContents.loadURL(url);
  isDestroyed = () => this.webContents.isDestroyed();
  isFocused = () => windowList.focused === this;
  isMinimized = () => this.#isMinimized;

  show() {
    this.focus();
  }

  focus() {
    this.withSurface((surface) => surface.bringToFront());
    windowList.noteFocus(this);
  }

  restore() {
    this.#isMinimized = false;
    this.withSurface((surface) => surface.setState("normal"));
  }

  setTitle(title: string) {
    this.#title = title;
    this.webContents.deliver({ kind: "title", title });
  }

  setBackgroundColor(hexColor: string) {
    if (this === windowList.all()[0]) rememberGround(hexColor);
    const [r, g, b] = Buffer.from(hexColor.slice(1), "hex");
    this.withSurface(({ page }) =>
      page.tell("Emulation.setDefaultBackgroundColorOverride", { color: { r, g, b, a: 1 } }),
    );
  }

  close() {
    if (!this.isDestroyed() && emitCancellable(this, "close")) this.destroy();
  }

  destroy() {
    if (this.isDestroyed()) return;
    menuEvents.off("changed", this.#sendMenu);
    this.withSurface((surface) => surface.close());
    this.webContents.destroy();
    windowList.remove(this);
  }

  /** The host's calls don't wait for the browser. They take effect in order once it is there. */
  withSurface(use: (surface: Surface) => void) {
    // `loadURL` reports a window that never opened.
    void this.#opening.then(use, () => {});
  }

  readonly #sendMenu = () => {
    const menus = ChromiumMenu.getApplicationMenu()?.describe() ?? [];
    this.webContents.deliver({ kind: "menu", menus });
  };

  #receive(message: WindowMessage) {
    switch (message.kind) {
      case "ready":
        return this.#sendMenu();
      case "focus":
        return windowList.noteFocus(this);
      case "blur":
        return windowList.noteBlur(this);
      case "close":
        return this.close();
      case "visibility":
        return this.withSurface(async (surface) => {
          this.#isMinimized = (await surface.readState().catch(() => "normal")) === "minimized";
        });
      case "resize":
        return this.withSurface((surface) => surface.growTo(this.#leastSize).catch(() => {}));
      case "look":
        this.look = message.declarations;
        return;
      case "title":
        if (emitCancellable(this, "page-title-updated", message.title)) this.#title = message.title;
        else this.setTitle(this.#title);
        return;
      case "scheme":
        if (colorScheme.themeSource === "system") colorScheme.noteSystemScheme(message.isDark);
        return;
      case "menu-item":
        return this.withSurface((surface) =>
          ChromiumMenu.getApplicationMenu()?.choose(message.key, surface),
        );
    }
  }
}

/** The application's windows and which of them has the focus. The shell's panels are not in it. */
class WindowList extends EventEmitter<{
  added: [ChromiumWindow];
  focused: [ChromiumWindow];
  emptied: [];
}> {
  /** The most recently focused window stands last. */
  readonly #windows = new Set<ChromiumWindow>();
  #focused: ChromiumWindow | null = null;

  get focused() {
    return this.#focused;
  }

  get frontmost() {
    return [...this.#windows].at(-1);
  }

  all() {
    return [...this.#windows].sort((first, second) => first.id - second.id);
  }

  add(window: ChromiumWindow) {
    this.#windows.add(window);
    this.emit("added", window);
  }

  remove(window: ChromiumWindow) {
    const hadFocus = this.#focused === window;
    this.#windows.delete(window);
    if (hadFocus) this.#focused = null;
    window.emit("closed");
    // Without a display there is no window manager to pass the focus on.
    if (hadFocus && switches.headless) this.frontmost?.focus();
    if (this.#windows.size === 0) this.emit("emptied");
  }

  noteFocus(window: ChromiumWindow) {
    if (this.#focused === window || !this.#windows.delete(window)) return;
    this.#windows.add(window);
    this.#focused?.emit("blur");
    this.#focused = window;
    window.emit("focus");
    this.emit("focused", window);
  }

  noteBlur(window: ChromiumWindow) {
    if (this.#focused !== window) return;
    this.#focused = null;
    window.emit("blur");
  }
}

export const windowList = new WindowList();
