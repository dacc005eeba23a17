/*
 * Checks both tier limits from either side: a limit itself belongs to the roomier tier.
 */
import { expect, it } from "vitest";
import { GIB } from "./byte-units";
import { diskSpaceTier } from "./disk-space";

it.each([
  [2 * GIB - 1, "critical"],
  [2 * GIB, "low"],
  [10 * GIB - 1, "low"],
  [10 * GIB, "ok"],
])("calls %d free bytes %s", (freeBytes, tier) => {
  expect(diskSpaceTier(freeBytes)).toBe(tier);
});
