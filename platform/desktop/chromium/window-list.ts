import { EventEmitter } from "node:events";
import type { ChromiumWindow } from "./browser-window";
import { switches } from "./switches";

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
