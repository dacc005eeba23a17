import { expect, it } from "vitest";
import { parsePredicate } from "./predicate";

const ENTRY = { subsystem: "sandbox", path: '/A "B" AND C/app' };

it.each([
  ['subsystem == "sandbox" AND path BEGINSWITH "/A \\"B\\" AND C/"', true],
  ['subsystem == "sand"', false],
  ['subsystem == "sandbox" AND path BEGINSWITH "app"', false],
  ['absent BEGINSWITH ""', false],
])("finds %s to be %s", (predicate, matches) => {
  expect(parsePredicate(predicate)(ENTRY)).toBe(matches);
});

it.each(['path CONTAINS "A"', 'a == "b" OR c == "d"', 'a == "b" AND', ""])(
  "refuses %j",
  (predicate) => {
    expect(() => parsePredicate(predicate)).toThrow("Bad predicate");
  },
);
