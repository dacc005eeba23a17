/*
 * Checks the assembled catalog for order, unique ids and lookup by exact id, and the file filter
 * on small made-up sources.
 */
import { expect, it } from "vitest";
import { artifactIncluded, CATALOG, getCatalogModel, INTENT_ORDER } from "./catalog";

it("lists 17 distinct models, grouped in the order of the intents", () => {
  // One size for each intent, by its index in `INTENT_ORDER`; 3 + 2 + 2 + 8 + 2 = 17.
  const groupSizes = [3, 2, 2, 8, 2];
  expect(CATALOG.map((model) => model.intent)).toEqual(
    INTENT_ORDER.flatMap((intent, index) => Array(groupSizes[index]).fill(intent)),
  );
  expect(new Set(CATALOG.map((model) => model.id)).size).toBe(17);
  expect(CATALOG.filter((model) => "maxDuration" in model)).toEqual(CATALOG.slice(0, 3));
});

it.each(["Stable-Audio-3-Medium", "", "stability-stable-audio-3"])("knows no model %j", (id) => {
  expect(getCatalogModel(id)).toBeUndefined();
});

const magenta = { includePrefixes: ["resources/", "models/small/"], excludeBasenames: [".git"] };

// "a" against "abc/x" gives false both ways for opposite reasons: the inclusion becomes "a/" and
// does not match, while the exclusion stays "a" and does. An empty inclusion list admits
// everything.
it.each([
  [magenta, "resources/spectrostream/decoder.safetensors", true],
  [magenta, "resources", true],
  [magenta, "models\\small\\weights", true],
  [magenta, "models/base/weights", false],
  [magenta, "resources/musiccoca/.git", false],
  [{ includePrefixes: ["a"] }, "a/x", true],
  [{ includePrefixes: ["a"] }, "abc/x", false],
  [{ includePrefixes: ["dit.npz"] }, "dit.npz.bak", false],
  [{ includePrefixes: [] }, "anything", true],
  [{ excludePrefixes: ["a"] }, "abc/x", false],
  [{ excludePrefixes: ["graphics/"] }, "graphics", false],
  [{ excludePrefixes: ["graphics/"] }, "graphics.json", true],
  [{ excludePrefixes: ["a/b"], includePrefixes: ["a"] }, "a/b", false],
])("the filter %j admits %s: %s", (filter, path, included) => {
  expect(artifactIncluded({ repo: "owner/name", ...filter }, path)).toBe(included);
});
