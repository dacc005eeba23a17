import { EventEmitter } from "node:events";
import { readFile } from "node:fs/promises";
import type { KeyboardInputEvent, MouseInputEvent, WebContents } from "../shell";
import { emitCancellable } from "./events";
import { dispatchInputEvent } from "./input-events";
import { ipc } from "./ipc";
import type { HostMessage, PageMessage } from "./page/messages";
import { BINDING_NAME, deliveryScript, pageScript } from "./page/page-script";
import type { Surface } from "./surface";

/** A page that takes longer than this to hear a message counts as hung. */
const UNRESPONSIVE_AFTER_MS = 5000;

let lastId = 0;

/** The page of an application window. What concerns the window leaves it as "window-message". */
export class ChromiumWebContents extends EventEmitter implements WebContents {
  readonly id = ++lastId;
  readonly mainFrame = { url: "" };
  /** Settles once the bridge script is in place. */
  readonly surface: Promise<Surface>;
  /** The script context of the top frame's present document. */
  #context: { id: number; uniqueId: string } | undefined;
  #onWindowOpen: ((details: { url: string }) => unknown) | undefined;
  /** The last address at which the page was where the host had sent it. */
  #ownUrl = "";
  /** Settles once the page has handled all input that was sent so far. */
  #input: Promise<unknown> = Promise.resolve();
  #overdueMessages = 0;
  #isCrashed = false;
  #isDestroyed = false;

  constructor(opening: Promise<Surface>, bridgeScriptPath: string | undefined) {
    super();
    this.surface = this.#prepare(opening, bridgeScriptPath);
    // `loadURL` reports a window that never opened.
    this.surface.catch(() => {});
  }

  getURL = () => this.mainFrame.url;
  isCrashed = () => this.#isCrashed;
  isDestroyed = () => this.#isDestroyed;
  /** The browser doesn't tell which of its processes draws a page; 0 is the platform's "none". */
  getOSProcessId = () => 0;

  setWindowOpenHandler(handler: (details: { url: string }) => unknown) {
    this.#onWindowOpen = handler;
  }

  send(channel: string, ...args: unknown[]) {
    if (this.#isDestroyed) throw new Error("Object has been destroyed");
    this.deliver({ kind: "event", channel, args });
  }

  async executeJavaScript(code: string, userGesture = false) {
    return (await this.#afterInput()).evaluate(code, { userGesture });
  }

  sendInputEvent(event: MouseInputEvent | KeyboardInputEvent) {
    this.#input = this.#input
      .then(async () => dispatchInputEvent((await this.surface).page, event))
      // The page has gone, which the sender hears from whatever it asks next.
      .catch(() => {});
  }

  async loadURL(url: string) {
    const { page } = await this.surface;
    const isFirstLoad = this.mainFrame.url === "";
    this.#ownUrl = url;
    await new Promise<void>((resolve, reject) => {
      const ends = ["did-finish-load", "render-process-gone", "destroyed"];
      const settle = (failure?: string) => {
        for (const name of ends) this.off(name, onEnd);
        if (failure) reject(new Error(`${failure} loading '${url}'`));
        else resolve();
      };
      const onEnd = () => settle(this.#isDestroyed || this.#isCrashed ? "ERR_FAILED" : undefined);
      for (const name of ends) this.on(name, onEnd);
      page.send<{ errorText?: string; loaderId?: string }>("Page.navigate", { url }).then(
        // Without a loader only the fragment changed, and no load will follow.
        ({ errorText, loaderId }) => (errorText || !loaderId) && settle(errorText),
        () => settle("ERR_ABORTED"),
      );
    });
    // Back must not lead to the blank page that the window opened with.
    if (isFirstLoad) page.tell("Page.resetNavigationHistory");
  }

  /** Delivers to the document that is there now, and notices when the page doesn't listen. */
  deliver(message: HostMessage, context = this.#context) {
    if (!context) return;
    let isOverdue = false;
    const timer = setTimeout(() => {
      isOverdue = true;
      if (this.#overdueMessages++ === 0) this.emit("unresponsive");
    }, UNRESPONSIVE_AFTER_MS);
    const options = { uniqueContextId: context.uniqueId, userGesture: message.kind === "copy" };
    void this.#afterInput()
      .then((surface) => surface.evaluate(deliveryScript(message), options))
      // The document has gone, and with it whoever waited for this.
      .catch(() => {})
      .then(() => {
        clearTimeout(timer);
        if (isOverdue && --this.#overdueMessages === 0) this.emit("responsive");
      });
  }

  destroy() {
    this.#isDestroyed = true;
    this.#context = undefined;
    this.emit("destroyed");
  }

  /**
   * Input takes a longer way through the browser than a script, which would overtake it. Scripts and
   * messages all wait here, and so keep their order among each other too.
   */
  #afterInput() {
    return this.#input.then(() => this.surface);
  }

  async #prepare(opening: Promise<Surface>, bridgeScriptPath: string | undefined) {
    const [surface, bridgeSource] = await Promise.all([
      opening,
      bridgeScriptPath === undefined ? "" : readFile(bridgeScriptPath, "utf8"),
    ]);
    const { page } = surface;
    this.#listen(surface);
    await Promise.all([
      page.send("Page.enable"),
      page.send("Runtime.enable"),
      // Or every `new Error` is traced for us, for which the page parses its whole script again.
      page.send("Runtime.setMaxCallStackSizeToCapture", { size: 0 }),
      page.send("Inspector.enable"),
      page.send("Runtime.addBinding", { name: BINDING_NAME }),
      page.send("Page.addScriptToEvaluateOnNewDocument", { source: pageScript(bridgeSource) }),
    ]);
    return surface;
  }

  #listen({ page, targetId: topFrameId }: Surface) {
    page.on("Runtime.executionContextCreated", ({ context }) => {
      const { frameId, isDefault } = context.auxData ?? {};
      if (frameId === topFrameId && isDefault && !this.#isDestroyed) this.#context = context;
    });
    page.on("Page.frameNavigated", ({ frame }) => {
      const isBlankPage = this.mainFrame.url === "" && frame.url.startsWith("data:");
      if (frame.id !== topFrameId || isBlankPage) return;
      this.#isCrashed = false;
      this.mainFrame.url = frame.url + (frame.urlFragment ?? "");
      emitCancellable(this, "did-navigate", this.mainFrame.url);
      // No page can refuse what the browser itself begins, as for a link dropped on its frame.
      if (!this.#noteAddress(frame.unreachableUrl ?? this.mainFrame.url)) {
        page.tell("Page.navigate", { url: this.#ownUrl });
      }
    });
    page.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (frameId !== topFrameId) return;
      this.mainFrame.url = url;
      this.#noteAddress(url);
      emitCancellable(this, "did-navigate-in-page", url);
    });
    page.on("Page.loadEventFired", () => this.mainFrame.url && this.emit("did-finish-load"));
    page.on("Inspector.targetCrashed", () => {
      this.#isCrashed = true;
      this.#context = undefined;
      emitCancellable(this, "render-process-gone", { reason: "crashed", exitCode: 1 });
    });
    page.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      // Only the top frame has a bridge. Other clients of the browser have bindings of their own.
      if (name !== BINDING_NAME || executionContextId !== this.#context?.id) return;
      try {
        this.#receive(JSON.parse(payload));
      } catch (error) {
        console.error("[shell] A page's message could not be handled:", error);
      }
    });
  }

  /** False for an address outside the origin that the host has loaded. */
  #noteAddress(url: string) {
    const isOwn = this.#ownUrl === "" || new URL(url).origin === new URL(this.#ownUrl).origin;
    if (isOwn) this.#ownUrl = url;
    return isOwn;
  }

  #receive(message: PageMessage) {
    const event = { sender: this, senderFrame: this.mainFrame };
    switch (message.kind) {
      case "invoke": {
        const asker = this.#context;
        const answer = { kind: "answer", id: message.id } as const;
        return void ipc.answer(message.channel, event, message.args).then(
          (value) => this.deliver({ ...answer, value }, asker),
          (error) => this.deliver({ ...answer, error: String(error?.message ?? error) }, asker),
        );
      }
      case "send":
        return ipc.deliver(message.channel, event, message.args);
      case "open":
        return this.#onWindowOpen?.({ url: message.url });
      case "navigate":
        // A load that fails shows the browser's error page, as the page's own attempt would have.
        if (emitCancellable(this, "will-navigate", message.url))
          this.loadURL(message.url).catch(() => {});
        return;
      case "media":
        return this.emit(message.isPlaying ? "media-started-playing" : "media-paused");
      default:
        return this.emit("window-message", message);
    }
  }
}
