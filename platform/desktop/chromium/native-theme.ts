import { EventEmitter } from "node:events";
import type { NativeTheme } from "../shell";

class ColorScheme extends EventEmitter implements NativeTheme {
  #source: NativeTheme["themeSource"] = "system";
  #isSystemDark = false;

  get themeSource() {
    return this.#source;
  }

  set themeSource(source) {
    if (source === this.#source) return;
    this.#source = source;
    this.emit("updated");
  }

  get shouldUseDarkColors() {
    return this.#source === "system" ? this.#isSystemDark : this.#source === "dark";
  }

  /** Only pages can see the system's choice, and only while no other is laid over it. */
  noteSystemScheme(isDark: boolean) {
    if (isDark === this.#isSystemDark) return;
    this.#isSystemDark = isDark;
    if (this.#source === "system") this.emit("updated");
  }
}

// Every window listens.
export const colorScheme = new ColorScheme().setMaxListeners(0);
