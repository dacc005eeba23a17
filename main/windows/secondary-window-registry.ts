import type { BrowserWindow } from "#desktop";
import { bringForward } from "./application-windows";

/** At most one window for each key. Requests that meet while it opens share that opening. */
export class SecondaryWindowRegistry {
  readonly #entries = new Map<string, { window: BrowserWindow; opened: Promise<void> }>();

  constructor(private readonly noun = "Secondary") {}

  /** Completes when the window has loaded and stands in front. */
  async open(
    key: string,
    create: () => BrowserWindow,
    load: (window: BrowserWindow) => Promise<void>,
  ): Promise<BrowserWindow> {
    let entry = this.#entries.get(key);
    if (!entry || entry.window.isDestroyed()) {
      const window = create();
      entry = { window, opened: load(window) };
      this.#entries.set(key, entry);
    }

    const { window, opened } = entry;
    try {
      await opened;
    } catch (error) {
      if (!window.isDestroyed()) window.destroy();
      throw error;
    }
    if (window.isDestroyed())
      throw new Error(`${this.noun} window was destroyed while opening: ${key}`);
    bringForward(window);
    return window;
  }

  destroyAll() {
    const entries = [...this.#entries.values()];
    this.#entries.clear();
    for (const { window } of entries) if (!window.isDestroyed()) window.destroy();
  }
}
