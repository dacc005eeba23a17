import type { SurfacePoint } from "../../../shared/instruments/instrument-settings";
import { setAttribute, setText } from "../controls/live-figures";

/** The elements that React has made for a surface, by `data-body` and `data-part`, to be written to. */
export class BodyParts {
  readonly #parts = new Map<string, Element>();

  constructor(root: Element) {
    for (const part of root.querySelectorAll<HTMLElement>("[data-part]")) {
      const body = part.closest("[data-body]")?.getAttribute("data-body");
      this.#parts.set(`${body} ${part.dataset.part}`, part);
    }
  }

  place(body: string, { x, y }: SurfacePoint) {
    this.write(body, "holder", { style: `translate: ${x}px ${y}px` });
  }

  showPercent(body: string, percent: number) {
    const figure = this.#parts.get(`${body} percent`);
    if (figure) setText(figure, String(percent));
  }

  write(body: string, part: string, attributes: Record<string, string | number>) {
    const element = this.#parts.get(`${body} ${part}`);
    if (!element) return;
    for (const [name, value] of Object.entries(attributes)) setAttribute(element, name, `${value}`);
  }
}
