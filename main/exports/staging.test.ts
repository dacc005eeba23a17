import { expect, it } from "vitest";
import { loggedErrors } from "../frame/testing/logged-errors";
import { withStaging } from "./staging";

it("only logs staging that can't be removed once the export is done", async () => {
  const errors = loggedErrors();
  const unremovable = `/${"x".repeat(5000)}`;
  expect(await withStaging(unremovable, async () => "exported")).toBe("exported");
  expect(errors).toEqual([expect.stringContaining("Removing export staging")]);
});
