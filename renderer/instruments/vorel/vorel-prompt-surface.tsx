/*
 * Shows the mix as a plane on which prompts and a listener can be dragged or moved with the arrow
 * keys. Rendering only creates the elements; their positions come from the live surface through
 * `followSurface`. A gesture goes from `bodyProps` to `move`, which places the body, works out all
 * weights again from the distances and stores the result. Positions are fractions of the plane
 * from 0 to 1, so they do not depend on its size in pixels.
 */
import { FileMusic, Orbit } from "lucide-react";
import { type KeyboardEvent, type PointerEvent, useLayoutEffect, useRef } from "react";
import { clamp } from "../../../shared/clamp";
import type { SurfacePoint } from "../../../shared/instruments/instrument-settings";
import { LISTENER, placeOf, withBodyAt } from "../mix/mix-surface";
import { ARROW_DIRECTIONS } from "../mix/stage-geometry";
import { followSurface, keptInside, LISTENER_RADIUS, NODE_RADIUS } from "./surface-painter";
import { withWeightsByDistance } from "./vorel-nodes";
import type { MixProps } from "./vorel-prompt-list";

const HOLDER_CLASSES = "absolute top-0 left-0";
const BODY_CLASSES =
  "-translate-1/2 absolute flex cursor-grab items-center justify-center rounded-full active:cursor-grabbing aria-disabled:animate-dim";

/** Makes the plane's elements and hears its gestures. `followSurface` moves them, without a render. */
export function VorelPromptSurface({ colored, state, actions }: MixProps) {
  const { nodes, locked: disabled } = state;
  const plane = useRef<HTMLFieldSetElement>(null);

  // After every render, which may have brought other elements.
  useLayoutEffect(() => (plane.current ? followSurface(plane.current, actions) : undefined));

  // Takes a function for the place because only here is the plane's current box known, and a
  // pointer needs it to turn pixels into fractions.
  function move(key: string, placeIn: (box: DOMRect) => SurfacePoint) {
    const box = plane.current?.getBoundingClientRect();
    // A plane without width or height would mean dividing by zero in `surfacePointerPosition`, so
    // such a move is dropped. The check for `disabled` also stops a drag that is under way when
    // the lock comes.
    if (disabled || !box?.width || !box.height) return;
    // Starts from the live surface, not from the rendered nodes, so that quick moves build on each
    // other.
    const moved = withBodyAt(actions.surface, key, placeIn(box));
    actions.updateSurface(withWeightsByDistance(moved, box), "weights");
  }

  // Serves the prompts and the listener alike. It sets `aria-disabled` instead of `disabled`, so a
  // button keeps the keyboard focus during a lock, and the handlers have to check the lock
  // themselves.
  function bodyProps(key: string, radius: number) {
    return {
      type: "button" as const,
      "aria-disabled": disabled || undefined,
      style: { width: 2 * radius, height: 2 * radius },
      onPointerDown(event: PointerEvent<HTMLElement>) {
        if (disabled || event.button !== 0) return;
        event.preventDefault();
        event.currentTarget.focus({ preventScroll: true });
        // With the capture, moves keep arriving at this button even when the pointer runs ahead of
        // it or leaves the plane.
        event.currentTarget.setPointerCapture(event.pointerId);
      },
      // The capture is the drag: whatever ends the one has ended the other.
      onPointerMove(event: PointerEvent) {
        // Without a capture the pointer is merely passing over.
        if (!event.currentTarget.hasPointerCapture(event.pointerId)) return;
        move(key, (box) => surfacePointerPosition(event, box, radius));
      },
      onKeyDown(event: KeyboardEvent) {
        const direction = ARROW_DIRECTIONS[event.key];
        const place = placeOf(actions.surface, key);
        // Other keys, such as Tab, leave here before `preventDefault` and keep their usual effect.
        if (!direction || !place) return;
        event.preventDefault();
        // An arrow moves the body by 1% of the plane, or by 5% with Shift. Near an edge the clamp
        // wins: from x 0.95, a Shift step of 0.05 to the right would give 1.00 and stops at 0.96.
        const step = event.shiftKey ? 0.05 : 0.01;
        move(key, () => ({
          x: clamp(place.x + direction.x * step, 0.04, 0.96),
          y: clamp(place.y + direction.y * step, 0.06, 0.94),
        }));
      },
    };
  }

  // Each prompt has two elements with the same `data-body`: a line in the drawing and a holder
  // with its button and label. The percent text is left empty here, as are the line's end points.
  return (
    <fieldset
      ref={plane}
      aria-label="Vorel two-dimensional prompt mixer"
      className="relative min-h-64 min-w-0 flex-1 touch-none overflow-clip rounded-xl bg-(image:--vorel-prompt-surface-image) ring-(--instrument-outline-8) ring-1"
    >
      <svg
        aria-hidden
        className="absolute inset-0 size-full bg-[linear-gradient(var(--line)_1px,transparent_0),linear-gradient(90deg,var(--line)_1px,transparent_0)] bg-center bg-size-[36px_36px] [--line:rgb(255_255_255/0.04)]"
      >
        {nodes.map((node) => (
          <g key={node.id} data-body={node.id} style={colored(node)}>
            <line data-part="line" className="stroke-(--node)" strokeDasharray="5 7" />
          </g>
        ))}
      </svg>
      {nodes.map((node) => (
        <div key={node.id} data-body={node.id} style={colored(node)}>
          <div data-part="holder" className={HOLDER_CLASSES}>
            <button
              data-part="button"
              className={`${BODY_CLASSES} border-(--node) border-3 bg-(--instrument-surface-deep) font-semibold text-sm tabular-nums shadow-[0_0_26px_-8px_var(--node)]`}
              {...bodyProps(node.id, NODE_RADIUS)}
            >
              {node.kind === "audio" ? (
                <FileMusic className="size-5" />
              ) : (
                <span data-part="percent" />
              )}
            </button>
            <span
              data-part="label"
              aria-hidden
              className="pointer-events-none absolute w-max max-w-(--room) truncate rounded-full bg-(--instrument-surface-deep-82) px-2 text-[11px]/5"
            >
              {node.name}
            </span>
          </div>
        </div>
      ))}
      <div data-body={LISTENER} data-part="holder" className={HOLDER_CLASSES}>
        <button
          aria-label="Mix listener"
          className={`${BODY_CLASSES} bg-(--instrument-transport-background) text-black shadow-[0_0_0_6px_rgb(255_255_255/0.07),0_0_36px_rgb(165_243_252/0.3)]`}
          {...bodyProps(LISTENER, LISTENER_RADIUS)}
        >
          <Orbit className="size-6" />
        </button>
      </div>
    </fieldset>
  );
}

/**
 * Turns window pixels into a fraction of the plane, after keeping the body inside by its radius.
 * In a box of 400 by 200 whose corner is at 100, 50, a pointer at 300, 100 is 200, 50 within it
 * and gives 0.5, 0.25.
 */
function surfacePointerPosition({ clientX, clientY }: PointerEvent, box: DOMRect, radius: number) {
  const { x, y } = keptInside({ x: clientX - box.left, y: clientY - box.top }, radius, box);
  return { x: x / box.width, y: y / box.height };
}
