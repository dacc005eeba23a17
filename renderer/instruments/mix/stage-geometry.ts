import type { SurfacePoint } from "../../../shared/instruments/instrument-settings";

export const ARROW_DIRECTIONS: Record<string, SurfacePoint> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

export function percentOf(weight: number) {
  return Math.round(weight * 100);
}
