import { expect, it } from "vitest";
import type { VariationView } from "../../api/generated-audio-views";
import { sampleTake } from "../../composers/testing/drafts";
import { variationFacts } from "./variation-facts";

const LYRIA = { modelId: "lyria-3.5", seconds: null, lyricsMode: "instrumental" } as const;

it.each<[Partial<VariationView<"sample">>, Record<string, string | undefined>]>([
  [
    { prompt: "keys, 120 bpm, Musical Key: C♯ minor ", musicalKey: "C♯ minor", seconds: 160 / 13 },
    { Prompt: "keys", Model: "Stable Audio 3 Music (M)", "Requested length": "12.31s" },
  ],
  [
    { modelId: "retired", seed: -1, resolvedSeed: null },
    { Model: "retired", Seed: "Random" },
  ],
  [LYRIA, { Seed: undefined, Length: "Guided by prompt", "Vocals and lyrics": "Instrumental" }],
  [
    {
      ...LYRIA,
      ...{ sourceFrameCount: 1_323_000, sourceSampleRateHz: 44_100, generatedText: "Notes" },
      ...{ vocalArrangement: "a-cappella", lyricsMode: "custom", lyricsText: "La" },
    },
    {
      Length: "30.0s",
      "Vocals and lyrics": "A cappella\nLa",
      "Lyrics and notes returned by Google": "Notes",
    },
  ],
])("tells of a take with %j: %j", (take, expected) => {
  const facts = variationFacts("sample", sampleTake(take));
  const told = Object.keys(expected).map((wanted) => facts.find(({ term }) => term === wanted));
  expect(told.map((fact) => fact?.value)).toEqual(Object.values(expected));
});
