import { clamp } from "../../../shared/clamp";
import type { SurfacePoint } from "../../../shared/instruments/instrument-settings";
import { BodyParts } from "../mix/body-parts";
import { labelStyle, layOutLabels } from "../mix/label-layout";
import { LISTENER, nodeName, type StageSize } from "../mix/mix-surface";
import { percentOf } from "../mix/stage-geometry";
import type { VorelController } from "./vorel-controller";
import type { VorelSurface } from "./vorel-nodes";

export const NODE_RADIUS = 28;
export const LISTENER_RADIUS = 34;

const LABELS = { nodeRadius: NODE_RADIUS, offset: 43, height: 20, widest: 192, headroom: 0 };

/** Keeps the plane's elements at the mix's places and weights. Answers the function that stops. */
export function followSurface(plane: Element, vorel: VorelController) {
  const parts = new BodyParts(plane);
  let painted: VorelSurface;
  function repaint() {
    painted = vorel.surface;
    paint(parts, painted, plane.getBoundingClientRect());
  }

  repaint();
  const observer = new ResizeObserver(repaint);
  observer.observe(plane);
  const unsubscribe = vorel.session.subscribe(() => vorel.surface !== painted && repaint());
  return () => {
    observer.disconnect();
    unsubscribe();
  };
}

/** The pixel nearest to this one at which a body is wholly on the plane. */
export function keptInside({ x, y }: SurfacePoint, radius: number, { width, height }: StageSize) {
  return { x: clamp(x, radius, width - radius), y: clamp(y, radius, height - radius) };
}

function paint(parts: BodyParts, surface: VorelSurface, size: StageSize) {
  // The arrow keys and a smaller window bring a centre nearer to the edge than a drag can.
  const centreOf = ({ x, y }: SurfacePoint, radius: number) =>
    keptInside({ x: x * size.width, y: y * size.height }, radius, size);
  const listener = centreOf(surface.listener, LISTENER_RADIUS);
  const nodes = surface.nodes.map((node) => ({ ...node, ...centreOf(node, NODE_RADIUS) }));

  parts.place(LISTENER, listener);
  for (const { node, ...label } of layOutLabels(nodes, size, LABELS)) {
    const { id, weight } = node;
    const percent = percentOf(weight);
    parts.place(id, node);
    parts.showPercent(id, percent);
    parts.write(id, "button", { "aria-label": `${nodeName(node)}, ${percent} percent` });
    parts.write(id, "line", {
      x1: listener.x,
      y1: listener.y,
      x2: node.x,
      y2: node.y,
      "stroke-width": 1 + 2 * weight,
      opacity: 0.16 + 0.55 * weight,
    });
    parts.write(id, "label", { style: labelStyle(label) });
  }
}
