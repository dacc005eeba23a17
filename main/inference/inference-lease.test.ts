/*
 * Checks that live sessions, finite admissions and storage moves exclude one another. The
 * reservations are module state shared by all cases, so each case must release what it reserved or
 * the next one starts out blocked.
 */
import { expect, it } from "vitest";
import { releaseLibraryRelocation, reserveLibraryRelocation } from "../library/relocation-guard";
import {
  releaseModelStorageRelocation,
  reserveModelStorageRelocation,
} from "../models/mutation-guard";
import {
  releaseFiniteInferenceAdmission,
  releaseLiveInference,
  reserveFiniteInferenceAdmission,
  reserveLiveInference,
} from "./inference-lease";

it("keeps a live session out until the last admission is released", () => {
  reserveFiniteInferenceAdmission();
  reserveFiniteInferenceAdmission();
  releaseFiniteInferenceAdmission();
  expect(reserveLiveInference()).toBe(false);

  releaseFiniteInferenceAdmission();
  // Two reservations and two releases have brought the count to 0; a third release throws and
  // leaves it there, so the live session can still start.
  expect(releaseFiniteInferenceAdmission).toThrow("Finite inference admission was not reserved");
  expect(reserveLiveInference()).toBe(true);
  releaseLiveInference();
});

it.each([
  ["a live session", reserveLiveInference, releaseLiveInference],
  ["a move of the library", reserveLibraryRelocation, releaseLibraryRelocation],
  ["a move of the models", reserveModelStorageRelocation, releaseModelStorageRelocation],
])("admits nothing during %s", (_, reserve, release) => {
  expect(reserve()).toBe(true);
  expect([reserveLiveInference(), reserveFiniteInferenceAdmission()]).toEqual([false, false]);
  release();
});
