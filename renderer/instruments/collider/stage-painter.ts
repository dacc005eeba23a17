import type { SurfacePoint } from "../../../shared/instruments/instrument-settings";
import { BodyParts } from "../mix/body-parts";
import { labelStyle, layOutLabels } from "../mix/label-layout";
import {
  colliderBlendWeights,
  LISTENER,
  type MixNode,
  type MixSurface,
  nodeName,
  type StageSize,
} from "../mix/mix-surface";
import { percentOf } from "../mix/stage-geometry";
import { COLLIDER_NODE_RADIUS, colliderWeightArcPath } from "./collider-physics";

/** The headroom is the toolbars'. */
const LABELS = { nodeRadius: 24, offset: -47, height: 26, widest: 224, headroom: 68 };

interface Scene {
  surface: MixSurface;
  size: StageSize;
  toPixels(body: string, place: SurfacePoint): SurfacePoint;
  /** Null while nothing plays. */
  level: number | null;
  isFlying: boolean;
}

/** Writes places and weights to the elements that React has made. */
export class StagePainter {
  readonly #parts: BodyParts;
  readonly #isEditing: boolean;
  #painted: Scene | null = null;

  constructor(root: Element) {
    this.#parts = new BodyParts(root);
    this.#isEditing = root.querySelector("[data-edited]") !== null;
  }

  paint(scene: Scene) {
    const { surface, size, level, isFlying } = scene;
    const before = this.#painted;
    const hasMoved =
      surface !== before?.surface || size !== before.size || isFlying !== before.isFlying;
    if (!hasMoved && level === before?.level) return;
    this.#painted = scene;

    const weights = colliderBlendWeights(surface.listener, surface.nodes, size);
    const toPixels = (body: string, place: SurfacePoint) => {
      const { x, y } = scene.toPixels(body, place);
      return { x: Math.round(x * 100) / 100, y: Math.round(y * 100) / 100 };
    };
    const listener = toPixels(LISTENER, surface.listener);
    const nodes = surface.nodes.map((node) => ({ ...node, ...toPixels(node.id, node) }));
    this.#parts.place(LISTENER, listener);
    if (hasMoved) this.#paintLabels(nodes, scene);
    for (const node of nodes) {
      const weight = weights[node.id] ?? 0;
      if (hasMoved) this.#paintNode(node, weight, listener);
      this.#parts.write(node.id, "ring", {
        r: (COLLIDER_NODE_RADIUS + (level ?? 0) * (24 + 52 * weight)).toFixed(1),
        opacity: level === null ? 0 : (0.1 + 0.32 * weight).toFixed(2),
      });
    }
  }

  #paintLabels(nodes: MixNode[], { size, isFlying }: Scene) {
    // Labels that dodged each other in flight would flicker, and a field needs all of its width.
    const groups = isFlying || this.#isEditing ? nodes.map((node) => [node]) : [nodes];
    for (const label of groups.flatMap((group) => layOutLabels(group, size, LABELS))) {
      this.#parts.write(label.node.id, "label", { style: labelStyle(label) });
    }
  }

  #paintNode(node: MixNode, weight: number, listener: SurfacePoint) {
    const { id, x, y } = node;
    const percent = percentOf(weight);
    const kind = node.kind === "text" ? "Text" : "Audio";

    this.#parts.place(id, { x, y });
    this.#parts.write(id, "line", {
      x1: x,
      y1: y,
      x2: listener.x,
      y2: listener.y,
      "stroke-width": (0.6 + 1.4 * weight).toFixed(2),
      opacity: (0.16 + 0.68 * weight).toFixed(2),
    });
    this.#parts.write(id, "glow", {
      style: `opacity: ${(0.2 + 0.8 * (percent / 100) ** 0.6).toFixed(2)}`,
    });
    this.#parts.write(id, "wedge", { d: colliderWeightArcPath(0, 0, 18, percent / 100) });
    this.#parts.write(id, "button", {
      "aria-label": `${kind} prompt ${nodeName(node)}, ${percent} percent influence`,
    });
    this.#parts.showPercent(id, percent);
  }
}
