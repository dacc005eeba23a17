import { expect, it } from "vitest";
import { preparationTagVocabulary } from "./preparation-prompt";

const VOCABULARY = ["!!!", "Dark Ambient", "Glass", "Impact", "Lo-Fi", "Sci-Fi"];

it.each([
  ["dark ambient lo-fi pad", ["Dark Ambient", "Lo-Fi"]],
  ["Sci fi door: heavy IMPACT!!!", ["Impact", "Sci-Fi"]],
  ["a glassy lofi pad, ambient and dark", []],
  ["ｇｌａｓｓ", ["Glass"]],
  ["!!!", []],
])("offers only the tags that %j names as whole words", (prompt, offered) => {
  expect(preparationTagVocabulary(VOCABULARY, prompt)).toEqual(offered);
});
