import { EventEmitter } from "node:events";
import type { Notification } from "../shell";
import { html, Panel } from "./panels/panel";
import { workArea } from "./surface";
import { isUnattended } from "./switches";

const SIZE = { width: 380, height: 130 };
const MARGIN = 16;
const SHOWN_FOR_MS = 10_000;

/** A small window in the screen's corner, which leaves again by itself. */
export class ChromiumNotification extends EventEmitter implements Notification {
  static isSupported = () => !isUnattended;
  #panel: Promise<Panel> | undefined;

  constructor(private readonly content: { title: string; body: string }) {
    super();
  }

  show() {
    this.#present().then(
      (wasClicked) => this.emit(wasClicked ? "click" : "close"),
      () => this.emit("failed"),
    );
  }

  close() {
    // `show` reports a panel that never opened.
    this.#panel?.then((panel) => panel.close()).catch(() => {});
  }

  async #present() {
    const { title, body } = this.content;
    const corner = { x: workArea.x + workArea.width - SIZE.width - MARGIN, y: workArea.y + MARGIN };
    this.#panel = Panel.open({ kind: "notification", title, ...SIZE, ...corner });
    const panel = await this.#panel;
    const timer = setTimeout(() => panel.close(), SHOWN_FOR_MS);
    try {
      const content = html`<button><strong>${title}</strong><span>${body}</span></button>`;
      return (await panel.ask(content)) !== undefined;
    } finally {
      clearTimeout(timer);
      panel.close();
    }
  }
}
