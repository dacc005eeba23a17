const UUID = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

/** An object that is neither null nor a list. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** The 8-4-4-4-12 hexadecimal form in either letter case, of any version. */
export function isUuid(value: unknown): value is string {
  return typeof value === "string" && UUID.test(value);
}

/** The same, of version 1 to 5 and with the standard variant. */
export function isRfcUuid(value: unknown): value is string {
  return isUuid(value) && /^.{14}[1-5].{4}[89ab]/i.test(value);
}

export function isOneOf<const T>(value: unknown, members: readonly T[]): value is T {
  return members.includes(value as T);
}

/** A safe integer from `min` to `max`, both included. */
export function isIntegerBetween(
  value: unknown,
  min: number,
  max = Number.MAX_SAFE_INTEGER,
): value is number {
  return typeof value === "number" && Number.isSafeInteger(value) && value >= min && value <= max;
}

/** A record with these keys and no others. */
export function hasExactKeys<const Key extends string>(
  value: unknown,
  keys: readonly Key[],
): value is Record<Key, unknown> {
  return (
    isRecord(value) &&
    Object.keys(value).length === keys.length &&
    keys.every((key) => Object.hasOwn(value, key))
  );
}
