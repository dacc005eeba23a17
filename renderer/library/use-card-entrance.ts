/*
 * Animates the cards visible in the window when the list's order changes. Focus entering the list,
 * a change of the motion setting, a new order or unmounting finishes the running animations at
 * once.
 */
import { type RefObject, useLayoutEffect } from "react";
import { reducedMotionQuery } from "../ui/reduced-motion";

const KEYFRAMES = [
  { opacity: 0, transform: "translateY(8px)" },
  { opacity: 1, transform: "none" },
];
/**
 * “backwards” applies the first keyframe during the delay, so a waiting card stays invisible. The
 * third card starts after 180 ms and ends at 730 ms.
 */
const TIMING = {
  duration: 550,
  easing: "cubic-bezier(0.4, 0, 0.2, 1)",
  fill: "backwards",
} as const;
const STAGGER_MS = 90;

/** Lets the cards in the window rise one after another whenever `order` changes. */
export function useCardEntrance(listRef: RefObject<HTMLElement | null>, order: string | null) {
  // A layout effect runs before the browser paints, so cards don't flash at full opacity first.
  useLayoutEffect(() => {
    const list = listRef.current;
    const reducedMotion = reducedMotionQuery();
    if (!list || order === null || reducedMotion.matches) return;
    const entrances = [...list.children]
      .filter(isInWindow)
      .map((card, index) => card.animate(KEYFRAMES, { ...TIMING, delay: index * STAGGER_MS }));
    const undo = () => {
      for (const entrance of entrances) entrance.finish();
    };
    list.addEventListener("focusin", undo);
    reducedMotion.addEventListener("change", undo);
    return () => {
      undo();
      list.removeEventListener("focusin", undo);
      reducedMotion.removeEventListener("change", undo);
    };
  }, [listRef, order]);
}

function isInWindow(element: Element) {
  const { top, bottom } = element.getBoundingClientRect();
  return bottom > 0 && top < window.innerHeight;
}
