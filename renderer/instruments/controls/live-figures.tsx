import { type ComponentProps, useLayoutEffect, useRef } from "react";
import { clamp } from "../../../shared/clamp";
import type { LiveMetrics, LiveSession } from "../../../shared/instruments/live-session";
import { cn } from "../../ui/class-names";
import type { LiveSource } from "../session/use-controller";

/** Writes to an element at every poll, without a render. */
export function useLiveElement<Target extends Element>(
  source: LiveSource,
  write: (element: Target, live: LiveSession | null) => void,
) {
  const ref = useRef<Target>(null);
  useLayoutEffect(() => {
    const update = () => ref.current && write(ref.current, source.live);
    update();
    return source.subscribe(update);
  });
  return ref;
}

export function setText(element: Element, text: string) {
  if (element.textContent !== text) element.textContent = text;
}

export function setAttribute(element: Element, name: string, value: string) {
  if (element.getAttribute(name) !== value) element.setAttribute(name, value);
}

/** A measurement in words. Give it a width, so that it never moves its neighbours. */
export function LiveFigure({
  source,
  read,
  className,
}: {
  source: LiveSource;
  read(metrics: LiveMetrics | undefined): string;
  className?: string;
}) {
  const ref = useLiveElement<HTMLSpanElement>(source, (element, live) =>
    setText(element, read(live?.metrics)),
  );
  return <span ref={ref} className={cn("whitespace-nowrap text-right tabular-nums", className)} />;
}

export function modelTime(metrics: LiveMetrics | undefined) {
  return `${metrics ? Math.round(metrics.transformerMs) : "—"} ms`;
}

export function bufferFill(metrics: LiveMetrics | undefined) {
  if (!metrics) return "— buffer";
  const fill = metrics.bufferCapacity ? metrics.bufferAvailable / metrics.bufferCapacity : 0;
  return `${Math.round(fill * 100)}% buffer`;
}

export function droppedFrames(metrics: LiveMetrics | undefined) {
  return `${metrics?.droppedFrames ?? 0} dropped`;
}

/** One channel's level. The class names give the bar its size and paint. */
export function LevelBar({
  source,
  channel,
  upright = false,
  className,
}: Pick<ComponentProps<"span">, "className"> & {
  source: LiveSource;
  channel: "left" | "right";
  upright?: boolean;
}) {
  const cover = useLiveElement<HTMLSpanElement>(source, (element, live) => {
    const rest = (1 - clamp(live?.audioLevels?.[channel] ?? 0, 0, 1)).toFixed(2);
    setAttribute(element, "style", `scale: ${upright ? `1 ${rest}` : `${rest} 1`}`);
  });
  // The paint stands still and a cover draws back from it, so that a colour always means one level.
  return (
    <span className={cn("block overflow-hidden rounded-full bg-clip-content p-px", className)}>
      <span
        ref={cover}
        className={cn(
          "-m-px block size-[calc(100%+2px)] bg-neutral-800 transition-[scale] duration-75 ease-linear",
          upright ? "origin-top" : "origin-right",
        )}
      />
    </span>
  );
}
