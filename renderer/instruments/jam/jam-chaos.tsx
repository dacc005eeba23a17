import { type KeyboardEvent, type PointerEvent, useEffect, useRef, useState } from "react";
import { clamp } from "../../../shared/clamp";
import { prefersReducedMotion } from "../../ui/reduced-motion";
import { FaderColumn } from "./jam-fader";

const REST = 0.5;
const KEY_STEPS: Record<string, number> = { ArrowUp: 0.05, ArrowDown: -0.05 };

/** Sweeps temperature and top K together, and springs back when it is let go. */
export function JamChaosControl({
  disabled,
  onChange,
}: {
  disabled: boolean;
  onChange(sampling: { temperature: number; topK: number }): void;
}) {
  const [shown, setShown] = useState(REST);
  const [isDragging, setIsDragging] = useState(false);
  const chaos = useRef(REST);
  const glideFrame = useRef(0);

  function set(value: number) {
    cancelAnimationFrame(glideFrame.current);
    chaos.current = clamp(value, 0, 1);
    setShown(chaos.current);
    onChange(chaosToSampling(chaos.current));
  }

  function glide() {
    cancelAnimationFrame(glideFrame.current);
    // At rest nothing is sent: the sound may have been set elsewhere.
    if (disabled || chaos.current === REST) return;
    glideFrame.current = requestAnimationFrame(() => {
      const distance = REST - chaos.current;
      const arrives = Math.abs(distance) < 0.002 || prefersReducedMotion();
      set(arrives ? REST : chaos.current + 0.2 * distance);
      glide();
    });
  }

  function follow({ currentTarget, clientY }: PointerEvent) {
    const { top, height } = currentTarget.getBoundingClientRect();
    set(1 - (clientY - top) / height);
  }

  function grab(event: PointerEvent<HTMLElement>) {
    if (disabled || event.button !== 0) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    setIsDragging(true);
    follow(event);
  }

  function nudge(event: KeyboardEvent) {
    const step = KEY_STEPS[event.key];
    if (disabled || !step) return;
    event.preventDefault();
    set(chaos.current + step);
  }

  useEffect(() => {
    if (disabled) return;
    return () => {
      cancelAnimationFrame(glideFrame.current);
      setIsDragging(false);
    };
  }, [disabled]);

  const { temperature, topK } = chaosToSampling(shown);
  return (
    <FaderColumn label="Chaos" formattedValue={`${temperature.toFixed(2)} · ${topK}`}>
      <div
        role="slider"
        aria-label="Chaos"
        aria-orientation="vertical"
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={Math.round(shown * 100)}
        aria-disabled={disabled || undefined}
        tabIndex={disabled ? -1 : 0}
        data-dragging={isDragging || undefined}
        className="group relative h-28 w-10 touch-none rounded-xl bg-black/10 shadow-[inset_0_1px_3px_rgb(0_0_0/0.2)] aria-disabled:animate-dim"
        onPointerDown={grab}
        onPointerMove={(event) => isDragging && follow(event)}
        onLostPointerCapture={() => {
          setIsDragging(false);
          glide();
        }}
        onKeyDown={nudge}
        onKeyUp={({ key }) => key in KEY_STEPS && glide()}
        onBlur={() => isDragging || glide()}
      >
        <span className="absolute inset-x-3 inset-y-1.5 bg-[repeating-linear-gradient(rgb(0_0_0/0.2)_0_1px,transparent_1px_10px)]" />
        <span className="absolute inset-x-0 top-1/2 h-px bg-black/50" />
        <span
          className="absolute -left-3 flex h-7 w-16 items-center justify-center rounded-lg border-2 border-transparent bg-foreground shadow-[0_3px_8px_rgb(0_0_0/0.35)] transition-[border-color,scale] group-data-dragging:scale-105 group-data-dragging:border-(--jam-accent)"
          style={{ top: `calc(${1 - shown} * (100% - 1.75rem))` }}
        >
          <span className="h-0.5 w-7 rounded-full bg-(--jam-accent)" />
        </span>
      </div>
    </FaderColumn>
  );
}

function chaosToSampling(chaos: number) {
  const above = (chaos - REST) / REST;
  if (above > 0) return { temperature: 1 + above, topK: Math.round(100 + 400 * above) };
  return { temperature: 0.5 + chaos, topK: Math.round(10 + 90 * (chaos / REST)) };
}
