import { expect, it } from "vitest";
import { isMusicalKey, musicalKey, musicalKeyChoice, promptWithMusicalKey } from "./musical-keys";

it.each(["C# minor", "c major", "D♭ minor", "G♭ major", "C major ", 3, null])(
  "does not take %j for a key",
  (value) => expect(isMusicalKey(value)).toBe(false),
);

it("lets null pass only where it is allowed, and an absent key nowhere", () => {
  expect(musicalKey("C♯ minor")).toBe("C♯ minor");
  expect(musicalKey(null, { nullable: true })).toBeNull();
  expect(() => musicalKey(null)).toThrow("musicalKey must be a supported musical key");
  expect(() => musicalKey(undefined, { nullable: true })).toThrow(
    "musicalKey must be null or a supported musical key",
  );
});

it("offers a surprise in that spelling only", () => {
  expect(["surprise", "B♭ major"].map(musicalKeyChoice)).toEqual(["surprise", "B♭ major"]);
  expect(() => musicalKeyChoice("Surprise")).toThrow(
    "musicalKey must be surprise or a supported musical key",
  );
});

it.each([
  ["warm pad", "E♭ minor", "warm pad, Musical Key: E♭ minor"],
  ["warm pad, musical key:e♭ MINOR", "E♭ minor", "warm pad, musical key:e♭ MINOR"],
  ["Musical Key: C minor, airy", "C major", "Musical Key: C minor, airy, Musical Key: C major"],
  ["warm pad", null, "warm pad"],
] as const)("names the key once: %j in %j", (prompt, key, expected) => {
  expect(promptWithMusicalKey(prompt, key)).toBe(expected);
});
