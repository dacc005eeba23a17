/** The system's preference. Ask it at the moment of moving: it can change while a page is open. */
export function reducedMotionQuery() {
  return window.matchMedia("(prefers-reduced-motion: reduce)");
}

export function prefersReducedMotion() {
  return reducedMotionQuery().matches;
}
