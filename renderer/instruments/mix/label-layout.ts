import { clamp } from "../../../shared/clamp";
import type { SurfacePoint } from "../../../shared/instruments/instrument-settings";
import type { StageSize } from "./mix-surface";

// Lengths are pixels of the stage.

interface LabelLook {
  nodeRadius: number;
  /** From a node's centre down to the middle of its label, on the side that is preferred. */
  offset: number;
  height: number;
  widest: number;
  /** What labels leave free at the top of the stage. */
  headroom: number;
}

/** A node's circle or label, with the height of its middle. */
interface Obstacle<Node> {
  owner: Node;
  y: number;
  height: number;
  /** How far the label of a node that is this far to the side may reach towards it. */
  reach(distance: number): number;
}

const MARGIN = 8;
const CRAMPED_WIDTH = 96;

/**
 * A label changes sides where its own is cramped. It gives way to the edges and to the other
 * nodes, and shares the room with the labels beside it.
 */
export function layOutLabels<Node extends SurfacePoint>(
  nodes: Node[],
  size: StageSize,
  look: LabelLook,
) {
  const { nodeRadius, offset, height } = look;

  function roomAt(node: Node, y: number, obstacles: Obstacle<Node>[]) {
    const room = { left: node.x, right: size.width - node.x };
    for (const { owner, reach, ...obstacle } of obstacles) {
      if (owner === node || Math.abs(obstacle.y - y) >= (obstacle.height + height) / 2) continue;
      const toTheRight = owner.x - node.x || nodes.indexOf(owner) - nodes.indexOf(node);
      const side = toTheRight > 0 ? "right" : "left";
      room[side] = Math.min(room[side], reach(Math.abs(owner.x - node.x)));
    }
    return { ...room, width: clamp(room.left + room.right - 2 * MARGIN, 0, look.widest) };
  }

  const circles = nodes.map((owner) => ({
    owner,
    y: owner.y,
    height: 2 * nodeRadius,
    reach: (distance: number) => distance - nodeRadius,
  }));
  const labels = nodes.map((owner) => {
    const [preferred, other] = [owner.y + offset, owner.y - offset];
    const isInside = (y: number) =>
      y - height / 2 >= look.headroom && y + height / 2 <= size.height;
    const widthAt = (y: number) => (isInside(y) ? roomAt(owner, y, circles).width : 0);
    const stays =
      isInside(preferred) && widthAt(preferred) >= Math.min(widthAt(other), CRAMPED_WIDTH);
    return {
      owner,
      y: stays ? preferred : other,
      height,
      reach: (distance: number) => distance / 2,
    };
  });
  return labels.map(({ owner, y }) => ({
    node: owner,
    offset: y - owner.y,
    ...roomAt(owner, y, [...circles, ...labels]),
  }));
}

/** For a label that starts at its node's centre: centred on it, as far as its room allows. */
export function labelStyle(label: Record<"offset" | "left" | "right" | "width", number>) {
  // More room than this changes nothing, and so needn't be written at every move.
  const room = (pixels: number) => Math.round(Math.min(pixels, 380)) - MARGIN;
  const x = `clamp(${-room(label.left)}px, -50%, ${room(label.right)}px - 100%)`;
  return `--room: ${Math.round(label.width)}px; translate: ${x} calc(${Math.round(label.offset)}px - 50%)`;
}
