/*
 * Checks that the data home starts as the system's home folder and can be replaced once per
 * process.
 */
import { homedir } from "node:os";
import { expect, it } from "vitest";
import { isolatedDataHome, setIsolatedDataHome, tolmiraHome } from "./data-home";

it("is the user's home until it is isolated, which happens once", () => {
  expect([tolmiraHome(), isolatedDataHome()]).toEqual([homedir(), null]);

  setIsolatedDataHome("/profile");
  // Repeating the same root is refused as well, and a refused "/other" changes nothing.
  for (const root of ["/profile", "/other"]) {
    expect(() => setIsolatedDataHome(root)).toThrow(
      "The isolated data home is already configured.",
    );
  }
  expect([tolmiraHome(), isolatedDataHome()]).toEqual(["/profile", "/profile"]);
});
