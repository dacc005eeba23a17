/*
 * Checks which replies `titleCandidates` accepts and which of its two complaints a refused reply
 * gets.
 */
import { expect, it } from "vitest";
import { titleCandidates } from "./title-candidates";

/**
 * Two titles are already valid, so a case must add exactly one more to reach the required three.
 */
const replyWith = (...titles: unknown[]) =>
  JSON.stringify({ titleCandidates: ["Low Tide", "Open Road", ...titles] });

// The last title is 60 code points long, 2 + 58, though each emoji takes two UTF-16 units. "Son
// Vinyl" passes because "on" must start a word.
it.each(["Tape Garden", "Room 1970", "Son Vinyl", `A ${"🎵".repeat(58)}`])("takes %s", (title) => {
  expect(titleCandidates(replyWith(title))).toEqual(["Low Tide", "Open Road", title]);
});

it.each([
  [[], "invalid candidates"],
  [["One More", "Too Many"], "invalid candidates"],
  [[" Alone "], "invalid candidates"],
  [["a b c d e f"], "invalid candidates"],
  [[`A ${"b".repeat(59)}`], "invalid candidates"],
  [[7], "invalid candidates"],
  [["Groove of the 90s"], "a metadata-style title"],
  [["Late 1970s"], "a metadata-style title"],
  [["Night in Vinyl"], "a metadata-style title"],
  [["Seventies Drive"], "a metadata-style title"],
])("refuses %j", (titles, complaint) => {
  expect(() => titleCandidates(replyWith(...titles))).toThrow(`returned ${complaint}: {`);
});
