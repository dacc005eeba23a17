import { afterEach, expect, it } from "vitest";
import { applicationState } from "./application-state";
import { onDemand } from "./on-demand";

afterEach(() => {
  applicationState.applicationShuttingDown = false;
});

it("hands out during a quit only what that quit could see", async () => {
  const [early, late] = [onDemand(async () => "early"), onDemand(async () => "late")];
  await early.load();
  const overtaken = late.load();
  applicationState.applicationShuttingDown = true;

  await expect(overtaken).rejects.toThrow("Tolmira is shutting down");
  expect([early.loaded, late.loaded]).toEqual(["early", undefined]);
  expect(await early.load()).toBe("early");
});
