import { expect, it } from "vitest";
import { parsePreparedReply } from "./prepared-reply";
import { SAMPLE_KIND } from "./samples/sample-projects";
import { TONE_KIND } from "./tones/tone-projects";

const json = JSON.stringify;
const reply = json({ title: " Night  Keys ", prompt: "soft\nkeys" });
const parsed = { title: "Night Keys", prompt: "soft keys", tags: [] };

it.each([
  ["a code fence", `\`\`\`JSON\n${reply}\n\`\`\``, parsed],
  ["prose around the object", `Sure! ${reply} Enjoy.`, parsed],
  ["two objects", reply + reply, null],
  ["braces the wrong way round", "} nothing {", null],
  ["no object", "[1]", null],
  ["nothing", "", null],
  [
    "an endless title",
    json({ title: "a".repeat(161), prompt: "p" }),
    { title: null, prompt: "p", tags: [] },
  ],
  [
    "members of other types",
    json({ title: 1, prompt: ["p"], tags: "Pad" }),
    { title: null, prompt: null, tags: [] },
  ],
])("reads a reply with %s", (_, text, expected) => {
  expect(parsePreparedReply(SAMPLE_KIND, text)).toEqual(expected);
});

it("keeps the first five usable tags, and none for a kind without tags", () => {
  const text = json({
    tags: ["Lo-Fi", "lo-fi", "All Samples", "x".repeat(40), 3, "A", "B", "C", "D", "E"],
  });
  const names = parsePreparedReply(SAMPLE_KIND, text)?.tags.map(({ name }) => name);
  expect(names).toEqual(["Lo-Fi", "A", "B", "C", "D"]);
  expect(parsePreparedReply(TONE_KIND, text)?.tags).toEqual([]);
});
