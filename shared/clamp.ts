/**
 * Holds a value within two bounds; the maximum is applied last, so it wins if they cross.
 */
export function clamp(value: number, minimum: number, maximum: number) {
  return Math.min(maximum, Math.max(minimum, value));
}
