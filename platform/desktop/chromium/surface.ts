import { setTimeout as delay } from "node:timers/promises";
import type { Rectangle } from "../shell";
import type { DevToolsConnection, DevToolsSession } from "./devtools-connection";
import { colorScheme } from "./native-theme";
import { switches } from "./switches";

export type WindowState = "normal" | "minimized" | "maximized" | "fullscreen";

interface Evaluation<Value> {
  result: { value: Value };
  exceptionDetails?: { text: string; exception?: { description?: string } };
}

interface Surroundings {
  area: Rectangle;
  isDark: boolean;
}

export const OPEN_TIMEOUT_MS = 60_000;

/** The primary display less menu bar and Dock. A guess until the first window has seen it. */
export const workArea: Rectangle = { x: 0, y: 0, width: 1440, height: 900 };

/** Until then a window shows the browser's own ground. One that is covered may never paint. */
const HAS_PAINTED = switches.headless
  ? "true"
  : `("hasPainted" in globalThis || performance.now() > 2000)`;

const READ_SURROUNDINGS = `location.protocol === "data:" && document.readyState === "complete" && ${HAS_PAINTED} && ({
  area: {
    x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight,
  },
  isDark: matchMedia("(prefers-color-scheme: dark)").matches,
})`;

/** One window of the browser with its page: an application window or one of the shell's panels. */
export class Surface {
  static hasSeenWorkArea = false;

  static async attach(connection: DevToolsConnection, targetId: string) {
    const [page, { windowId }] = await Promise.all([
      connection.attach(targetId),
      connection.root.send<{ windowId: number }>("Browser.getWindowForTarget", { targetId }),
    ]);
    const surface = new Surface(connection.root, page, targetId, windowId);
    const { area, isDark } = await surface.#readSurroundings();
    Object.assign(workArea, area);
    Surface.hasSeenWorkArea = true;
    colorScheme.noteSystemScheme(isDark);
    surface.#followColorScheme();
    return surface;
  }

  private constructor(
    private readonly root: DevToolsSession,
    readonly page: DevToolsSession,
    /** Also the id of the page's top frame. */
    readonly targetId: string,
    private readonly windowId: number,
  ) {}

  async evaluate<Value = unknown>(expression: string, options: object = {}): Promise<Value> {
    const { result, exceptionDetails } = await this.page.send<Evaluation<Value>>(
      "Runtime.evaluate",
      { expression, returnByValue: true, awaitPromise: true, ...options },
    );
    if (!exceptionDetails) return result.value;
    throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  }

  /** Keeps the window on the screen, and centres it where no place is given. */
  place(wanted: Partial<Rectangle>) {
    const width = Math.min(wanted.width ?? 800, workArea.width);
    const height = Math.min(wanted.height ?? 600, workArea.height);
    const offset = (start: number | undefined, areaStart: number, room: number) =>
      areaStart + Math.max(0, Math.min(room, start === undefined ? room >> 1 : start - areaStart));
    const left = offset(wanted.x, workArea.x, workArea.width - width);
    const top = offset(wanted.y, workArea.y, workArea.height - height);
    const { windowId } = this;
    this.root.tell("Browser.setWindowBounds", { windowId, bounds: { left, top, width, height } });
    // A frame that nobody sees should take no room from the page.
    if (switches.headless) this.root.tell("Browser.setContentsSize", { windowId, width, height });
  }

  setState(windowState: WindowState) {
    this.root.tell("Browser.setWindowBounds", { windowId: this.windowId, bounds: { windowState } });
  }

  async readState(): Promise<WindowState> {
    return (await this.#readBounds()).windowState;
  }

  /** The browser can't be given a least size, so a window that was made smaller springs back. */
  async growTo(least: { width: number; height: number }) {
    const now = await this.#readBounds();
    const width = Math.max(now.width, Math.min(least.width, workArea.width));
    const height = Math.max(now.height, Math.min(least.height, workArea.height));
    if (now.windowState !== "normal" || (width === now.width && height === now.height)) return;
    this.root.tell("Browser.setWindowBounds", {
      windowId: this.windowId,
      bounds: { width, height },
    });
  }

  bringToFront() {
    this.root.tell("Target.activateTarget", { targetId: this.targetId });
  }

  /** Ends a hung page too. */
  close() {
    this.root.tell("Target.closeTarget", { targetId: this.targetId });
  }

  async #readBounds() {
    type Answer = { bounds: { windowState: WindowState; width: number; height: number } };
    const { windowId } = this;
    return (await this.root.send<Answer>("Browser.getWindowBounds", { windowId })).bounds;
  }

  /** Waits for the blank page, whose arrival would wipe out whatever was drawn before it. */
  async #readSurroundings() {
    // Counted, not read from the clock, which also runs while the process stands still.
    for (let waitedMs = 0; waitedMs < OPEN_TIMEOUT_MS && !this.page.isDetached; waitedMs += 5) {
      const seen = await this.evaluate<Surroundings | false>(READ_SURROUNDINGS).catch(() => {});
      if (seen) return seen;
      await delay(5);
    }
    throw new Error("The browser's window shows no page.");
  }

  #followColorScheme() {
    const apply = () => {
      const value = colorScheme.themeSource === "system" ? "" : colorScheme.themeSource;
      const features = [{ name: "prefers-color-scheme", value }];
      this.page.tell("Emulation.setEmulatedMedia", { features });
    };
    apply();
    colorScheme.on("updated", apply);
    this.page.once("detached", () => colorScheme.off("updated", apply));
  }
}
