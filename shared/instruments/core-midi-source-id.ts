/** A nonzero signed 32-bit integer, written in the one way that a number prints. */
export function isCanonicalCoreMidiSourceId(value: unknown): value is string {
  return typeof value === "string" && value !== "0" && String(Number(value) | 0) === value;
}
