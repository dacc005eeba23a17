import { type RefObject, useEffectEvent, useLayoutEffect, useRef } from "react";
import { reducedMotionQuery } from "../../ui/reduced-motion";

const HEIGHT = "--audio-preview-height";
const PROGRESS = "--audio-preview-progress";

const SLIDE_IN = { to: 1, durationMs: 320, ease: (share: number) => 1 - (1 - share) ** 3 };
const SLIDE_OUT = { to: 0, durationMs: 240, ease: (share: number) => share ** 3 };

/** Tells the layout how high the bar is and how far it has slid in, so that pages make room. */
export function useBarSlide({
  layoutRef,
  barRef,
  shown,
  onHidden,
}: {
  layoutRef: RefObject<HTMLElement | null>;
  barRef: RefObject<HTMLElement | null>;
  shown: boolean;
  onHidden(): void;
}) {
  const progress = useRef(0);
  const reportHidden = useEffectEvent(onHidden);

  useLayoutEffect(() => {
    const [layout, bar] = [layoutRef.current, barRef.current];
    if (!layout || !bar) return;
    const observer = new ResizeObserver(() =>
      layout.style.setProperty(HEIGHT, `${bar.offsetHeight}px`),
    );
    observer.observe(bar);
    return () => {
      observer.disconnect();
      layout.style.removeProperty(HEIGHT);
      layout.style.removeProperty(PROGRESS);
    };
  }, [layoutRef, barRef]);

  useLayoutEffect(() => {
    const { to, durationMs, ease } = shown ? SLIDE_IN : SLIDE_OUT;
    const reducedMotion = reducedMotionQuery();
    const from = progress.current;
    const startedAt = performance.now();
    let frame = 0;
    function step() {
      const share = reducedMotion.matches ? 1 : (performance.now() - startedAt) / durationMs;
      progress.current = share < 1 ? from + (to - from) * ease(share) : to;
      layoutRef.current?.style.setProperty(PROGRESS, String(progress.current));
      if (share < 1) frame = requestAnimationFrame(step);
      else if (!shown) reportHidden();
    }
    step();
    return () => cancelAnimationFrame(frame);
  }, [layoutRef, shown]);
}
