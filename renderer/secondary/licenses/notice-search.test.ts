import { expect, it } from "vitest";
import { countMatches, splitSearchMatches } from "./notice-search";

it.each([
  ["The MIT License permits", " mit ", 2, "The [MIT] License per[mit]s"],
  ["aaaa aaa", "aa", 3, "[aa][aa] [aa]a"],
  ["İİ İstanbul, MIT.", "mit", 1, "İİ İstanbul, [MIT]."],
  ["MIT", "MİT", 1, "[MIT]"],
  ["a b", " ", 0, "a b"],
])("finds in %j the query %j", (text, query, count, marked) => {
  const segments = splitSearchMatches(text, query);
  expect(segments.map((it) => (it.match ? `[${it.text}]` : it.text)).join("")).toBe(marked);
  expect(countMatches(text, query)).toBe(count);
});

it("leaves the matches beyond the limit unmarked, and an empty text in one piece", () => {
  expect(splitSearchMatches("aaa", "a", 1)).toEqual([
    { text: "a", match: true },
    { text: "aa", match: false },
  ]);
  expect(splitSearchMatches("", "a")).toEqual([{ text: "", match: false }]);
});
