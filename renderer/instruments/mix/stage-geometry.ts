import type { SurfacePoint } from "../../../shared/instruments/instrument-settings";

export const ARROW_DIRECTIONS: Record<string, SurfacePoint> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

/** The sideways `translate` that centres a label on its node, as far as the stage's edges allow. */
export function labelShift(roomLeft: string, roomRight: string) {
  return `clamp(8px - ${roomLeft}, -50%, ${roomRight} - 8px - 100%)`;
}

export function percentOf(weight: number) {
  return Math.round(weight * 100);
}
