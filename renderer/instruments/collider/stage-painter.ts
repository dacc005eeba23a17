import type { SurfacePoint } from "../../../shared/instruments/instrument-settings";
import { setAttribute, setText } from "../controls/live-figures";
import {
  colliderBlendWeights,
  LISTENER,
  type MixNode,
  type MixSurface,
  nodeName,
  type StageSize,
} from "../mix/mix-surface";
import { labelShift, percentOf } from "../mix/stage-geometry";
import { COLLIDER_NODE_RADIUS, colliderWeightArcPath } from "./collider-physics";

/** Nearer to the top, a label above its node would leave the stage or hide under a toolbar. */
const LABEL_HEADROOM = 128;
/** More room than this changes nothing, and so needn't be written. */
const WIDEST_LABEL = 380;

/** Writes places and weights to the elements that React has made, found by body and part. */
export class StagePainter {
  readonly #parts = new Map<string, Element>();
  #painted: { surface: MixSurface; size: StageSize; level: number | null } | null = null;

  constructor(root: Element) {
    for (const part of root.querySelectorAll<HTMLElement>("[data-part]")) {
      const body = part.closest("[data-body]")?.getAttribute("data-body");
      this.#parts.set(`${body} ${part.dataset.part}`, part);
    }
  }

  /** `level` is null while nothing plays. */
  paint(surface: MixSurface, size: StageSize, level: number | null) {
    const hasMoved = surface !== this.#painted?.surface || size !== this.#painted.size;
    if (!hasMoved && level === this.#painted?.level) return;
    this.#painted = { surface, size, level };

    const weights = colliderBlendWeights(surface.listener, surface.nodes, size);
    const listener = toPixels(surface.listener, size);
    this.#place(LISTENER, listener);
    for (const node of surface.nodes) {
      const weight = weights[node.id] ?? 0;
      if (hasMoved) this.#paintNode(node, weight, listener, size);
      this.#write(node.id, "ring", {
        r: (COLLIDER_NODE_RADIUS + (level ?? 0) * (24 + 52 * weight)).toFixed(1),
        opacity: level === null ? 0 : (0.1 + 0.32 * weight).toFixed(2),
      });
    }
  }

  #paintNode(node: MixNode, weight: number, listener: SurfacePoint, size: StageSize) {
    const { id } = node;
    const { x, y } = toPixels(node, size);
    const percent = percentOf(weight);
    const kind = node.kind === "text" ? "Text" : "Audio";
    const room = (pixels: number) => `${Math.round(Math.min(pixels, WIDEST_LABEL))}px`;
    const shiftX = labelShift(room(x), room(size.width - x));
    const shiftY = y < LABEL_HEADROOM ? "34px" : "calc(-100% - 34px)";

    this.#place(id, { x, y });
    this.#write(id, "line", {
      x1: x,
      y1: y,
      x2: listener.x,
      y2: listener.y,
      "stroke-width": (0.6 + 1.4 * weight).toFixed(2),
      opacity: (0.16 + 0.68 * weight).toFixed(2),
    });
    this.#write(id, "label", { style: `translate: ${shiftX} ${shiftY}` });
    this.#write(id, "glow", {
      style: `opacity: ${(0.2 + 0.8 * (percent / 100) ** 0.6).toFixed(2)}`,
    });
    this.#write(id, "wedge", { d: colliderWeightArcPath(0, 0, 18, percent / 100) });
    this.#write(id, "button", {
      "aria-label": `${kind} prompt ${nodeName(node)}, ${percent} percent influence`,
    });
    const figure = this.#parts.get(`${id} percent`);
    if (figure) setText(figure, String(percent));
  }

  #place(body: string, { x, y }: SurfacePoint) {
    this.#write(body, "holder", { style: `translate: ${x}px ${y}px` });
  }

  #write(body: string, part: string, attributes: Record<string, string | number>) {
    const element = this.#parts.get(`${body} ${part}`);
    if (!element) return;
    for (const [name, value] of Object.entries(attributes)) setAttribute(element, name, `${value}`);
  }
}

function toPixels({ x, y }: SurfacePoint, { width, height }: StageSize) {
  return { x: Math.round(x * width * 100) / 100, y: Math.round(y * height * 100) / 100 };
}
