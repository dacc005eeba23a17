import { expect, it } from "vitest";
import {
  isModelMutationActive,
  releaseModelMutation,
  releaseModelStorageRelocation,
  reserveModelMutation,
  reserveModelStorageRelocation,
} from "./mutation-guard";

it("counts reservations, and lets only a destructive one keep a move out", () => {
  reserveModelMutation("a", false);
  reserveModelMutation("a", true);
  expect(reserveModelStorageRelocation()).toBe(false);

  releaseModelMutation("a", true);
  expect([isModelMutationActive("a"), isModelMutationActive("b")]).toEqual([true, false]);
  expect(reserveModelStorageRelocation()).toBe(true);

  releaseModelMutation("a", false);
  releaseModelStorageRelocation();
  expect(isModelMutationActive("a")).toBe(false);
});

it("grants nothing during a move", () => {
  reserveModelStorageRelocation();
  expect([reserveModelMutation("a", false), reserveModelStorageRelocation()]).toEqual([
    false,
    false,
  ]);
  releaseModelStorageRelocation();
  expect(isModelMutationActive("a")).toBe(false);
});
