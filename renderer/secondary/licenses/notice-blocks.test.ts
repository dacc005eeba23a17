import { expect, it } from "vitest";
import { parseNoticesMarkdown } from "./notice-blocks";

const heading = (level: number, text: string) => ({ type: "heading", level, text });
const list = (...items: string[]) => ({ type: "list", items });
const paragraph = (text: string) => ({ type: "paragraph", text });

it.each([
  ["# One\n##\tTwo\n", [heading(1, "One"), heading(2, "Two")]],
  ["#word\n#### four\n#\n-word\n-\n1. first", [paragraph("#word #### four # -word - 1. first")]],
  ["- a\n  -   b\n\n- c\nd", [list("a", "b"), list("c"), paragraph("d")]],
  [
    "a\r\n b\r\n## c\r\nd\r\n- e\r\n\r\n",
    [paragraph("a b"), heading(2, "c"), paragraph("d"), list("e")],
  ],
  ["\n \n", []],
])("reads %j", (markdown, blocks) => {
  expect(parseNoticesMarkdown(markdown)).toEqual(blocks);
});
