import { isRecord } from "../../shared/guards";

/** Keeps the old object when an answer says nothing new, so that nothing is drawn again. */
export function reuseIfDeepEqual<T>(previous: T, next: T): T {
  return isDeepEqual(previous, next) ? previous : next;
}

/** Reuses every unchanged item, and the list itself when no item changed or moved. */
export function reconcileListById<T>(previous: T[], next: readonly T[], idOf: (item: T) => string) {
  const previousById = new Map(previous.map((item) => [idOf(item), item]));
  const reconciled = next.map((item) =>
    reuseIfDeepEqual(previousById.get(idOf(item)) ?? item, item),
  );
  const isUnchanged =
    reconciled.length === previous.length &&
    reconciled.every((item, index) => item === previous[index]);
  return isUnchanged ? previous : reconciled;
}

export function isDeepEqual(left: unknown, right: unknown): boolean {
  if (Object.is(left, right)) return true;
  if (Array.isArray(left)) {
    return (
      Array.isArray(right) &&
      left.length === right.length &&
      left.every((item, index) => isDeepEqual(item, right[index]))
    );
  }
  if (!isRecord(left) || !isRecord(right)) return false;
  const keys = Object.keys(left);
  return (
    keys.length === Object.keys(right).length &&
    keys.every((key) => Object.hasOwn(right, key) && isDeepEqual(left[key], right[key]))
  );
}
