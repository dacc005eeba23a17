import { expect, it } from "vitest";
import { reconcileListById, reuseIfDeepEqual } from "./structural-reuse";

it.each([
  [{ a: [1, { b: Number.NaN }] }, { a: [1, { b: Number.NaN }] }, true],
  [{ a: [1] }, { a: [1, 2] }, false],
  [{ a: undefined }, { b: undefined }, false],
  [{ a: 1 }, { a: 1, b: 2 }, false],
  [{ a: {} }, { a: [] }, false],
  [{ a: {} }, { a: null }, false],
])("takes %o and %o for equal: %s", (previous: object, next: object, equal) => {
  expect(reuseIfDeepEqual(previous, next)).toBe(equal ? previous : next);
});

it("keeps an unchanged list, and the unchanged items of a changed one", () => {
  const previous = [{ id: "a" }, { id: "b" }, { id: "c" }];
  const reconcile = (next: { id: string; renamed?: true }[]) =>
    reconcileListById(previous, next, ({ id }) => id);
  expect(reconcile(structuredClone(previous))).toBe(previous);
  expect(reconcile(previous.slice(0, 2))).toHaveLength(2);
  const changed = reconcile([{ id: "c" }, { id: "b", renamed: true }, { id: "a" }]);
  expect(changed.map((item) => previous.indexOf(item))).toEqual([2, -1, 0]);
});
