import { FileMusic, Orbit } from "lucide-react";
import { type KeyboardEvent, type PointerEvent, useRef } from "react";
import { clamp } from "../../../shared/clamp";
import type { SurfacePoint } from "../../../shared/instruments/instrument-settings";
import { LISTENER, nodeName, withBodyAt } from "../mix/mix-surface";
import { ARROW_DIRECTIONS, labelShift, percentOf } from "../mix/stage-geometry";
import { withWeightsByDistance } from "./vorel-nodes";
import type { MixProps } from "./vorel-prompt-list";

const NODE_RADIUS = 28;
const LISTENER_RADIUS = 34;

const BODY_CLASSES =
  "-translate-1/2 absolute flex cursor-grab items-center justify-center rounded-full active:cursor-grabbing aria-disabled:animate-dim";

export function VorelPromptSurface({ surface, colored, state, actions }: MixProps) {
  const plane = useRef<HTMLFieldSetElement>(null);
  const disabled = state.locked;

  function move(key: string, placeIn: (box: DOMRect) => SurfacePoint) {
    const box = plane.current?.getBoundingClientRect();
    if (disabled || !box?.width || !box.height) return;
    const moved = withBodyAt(actions.surface, key, placeIn(box));
    actions.updateSurface(withWeightsByDistance(moved, box), "weights");
  }

  function bodyProps(key: string, { x, y }: SurfacePoint, radius: number) {
    return {
      type: "button" as const,
      "aria-disabled": disabled || undefined,
      style: { ...placeInside({ x, y }, radius), width: 2 * radius, height: 2 * radius },
      onPointerDown(event: PointerEvent<HTMLElement>) {
        if (disabled || event.button !== 0) return;
        event.preventDefault();
        event.currentTarget.focus({ preventScroll: true });
        event.currentTarget.setPointerCapture(event.pointerId);
      },
      // The capture is the drag: whatever ends the one has ended the other.
      onPointerMove(event: PointerEvent) {
        if (!event.currentTarget.hasPointerCapture(event.pointerId)) return;
        move(key, (box) => surfacePointerPosition(event, box, radius));
      },
      onKeyDown(event: KeyboardEvent) {
        const direction = ARROW_DIRECTIONS[event.key];
        if (!direction) return;
        event.preventDefault();
        const step = event.shiftKey ? 0.05 : 0.01;
        move(key, () => ({
          x: clamp(x + direction.x * step, 0.04, 0.96),
          y: clamp(y + direction.y * step, 0.06, 0.94),
        }));
      },
    };
  }

  const { listener, nodes } = surface;
  return (
    <fieldset
      ref={plane}
      aria-label="Vorel two-dimensional prompt mixer"
      className="@container relative min-h-64 min-w-0 flex-1 touch-none overflow-clip rounded-xl bg-(image:--vorel-prompt-surface-image) ring-(--instrument-outline-8) ring-1"
    >
      <svg
        aria-hidden
        className="absolute inset-0 size-full bg-[linear-gradient(var(--line)_1px,transparent_0),linear-gradient(90deg,var(--line)_1px,transparent_0)] bg-center bg-size-[36px_36px] [--line:rgb(255_255_255/0.04)]"
      >
        {nodes.map((node) => (
          <line
            key={node.id}
            x1={`${listener.x * 100}%`}
            y1={`${listener.y * 100}%`}
            x2={`${node.x * 100}%`}
            y2={`${node.y * 100}%`}
            style={colored(node)}
            className="stroke-(--node)"
            strokeDasharray="5 7"
            strokeWidth={1 + 2 * node.weight}
            opacity={0.16 + 0.55 * node.weight}
          />
        ))}
      </svg>
      {nodes.map((node) => (
        <div key={node.id} style={colored(node)}>
          <button
            aria-label={`${nodeName(node)}, ${percentOf(node.weight)} percent`}
            className={`${BODY_CLASSES} border-(--node) border-3 bg-(--instrument-surface-deep) font-semibold text-sm tabular-nums shadow-[0_0_26px_-8px_var(--node)]`}
            {...bodyProps(node.id, node, NODE_RADIUS)}
          >
            {node.kind === "audio" ? <FileMusic className="size-5" /> : percentOf(node.weight)}
          </button>
          <span
            aria-hidden
            className="pointer-events-none absolute w-max max-w-48 truncate rounded-full bg-(--instrument-surface-deep-82) px-2 py-0.5 text-[11px]"
            style={{
              left: `${node.x * 100}%`,
              top: placeInside(node, NODE_RADIUS).top,
              translate: `${labelShift(`${node.x * 100}cqw`, `${(1 - node.x) * 100}cqw`)} ${node.y > 0.84 ? "calc(-100% - 33px)" : "33px"}`,
            }}
          >
            {nodeName(node)}
          </span>
        </div>
      ))}
      <button
        aria-label="Mix listener"
        className={`${BODY_CLASSES} bg-(--instrument-transport-background) text-black shadow-[0_0_0_6px_rgb(255_255_255/0.07),0_0_36px_rgb(165_243_252/0.3)]`}
        {...bodyProps(LISTENER, listener, LISTENER_RADIUS)}
      >
        <Orbit className="size-6" />
      </button>
    </fieldset>
  );
}

/** The arrow keys and a smaller window bring a centre nearer to the edge than a drag can. */
function placeInside({ x, y }: SurfacePoint, radius: number) {
  const inside = (share: number) => `clamp(${radius}px, ${share * 100}%, 100% - ${radius}px)`;
  return { left: inside(x), top: inside(y) };
}

function surfacePointerPosition({ clientX, clientY }: PointerEvent, box: DOMRect, margin: number) {
  const inside = (pixel: number, length: number) => clamp(pixel, margin, length - margin) / length;
  return { x: inside(clientX - box.left, box.width), y: inside(clientY - box.top, box.height) };
}
