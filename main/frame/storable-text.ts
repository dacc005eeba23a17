import { isRecord } from "../../shared/guards";

/** U+0000 and half a surrogate pair: the database refuses both, however often it is asked. */
export const UNSTORABLE = /[\0\p{Surrogate}]/gu;

export function isStorableText(text: string) {
  return text.search(UNSTORABLE) === -1;
}

/** A copy of a JSON value without them, in names and values at every depth. */
export function storable<Value>(value: Value): Value {
  return withoutUnstorable(value) as Value;
}

function withoutUnstorable(value: unknown): unknown {
  if (typeof value === "string") return value.replace(UNSTORABLE, "");
  if (Array.isArray(value)) return value.map(withoutUnstorable);
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, member]) => [storable(name), withoutUnstorable(member)]),
  );
}
