import { expect, it } from "vitest";
import { pickQuickRecipes } from "./pick-quick-recipes";

it.each([
  { count: 3, random: 0, picked: [1, 2, 3] },
  { count: 3, random: 1, picked: [5, 1, 2] },
  { count: 2.9, random: 0.5, picked: [3, 4] },
  { count: 9, random: -1, picked: [1, 2, 3, 4, 5] },
  { count: -1, random: 0, picked: [] },
])("picks $picked for a count of $count and draws of $random", ({ count, random, picked }) => {
  const list = Object.freeze([1, 2, 3, 4, 5]);
  expect(pickQuickRecipes(list, count, () => random)).toEqual(picked);
});
