import { expect, it } from "vitest";
import { pickDefaultSongModel, songModelsForCloudFeature } from "./song-models";

const onlyGemini = {
  stabilityConfigured: false,
  geminiConfigured: true,
  defaultCloudGenerationProvider: "stability",
} as const;

it.each([
  [true, true, onlyGemini, "stable-audio-3-medium"],
  [false, true, onlyGemini, "lyria-3.5"],
  [false, true, { ...onlyGemini, geminiConfigured: false }, "stable-audio-3-medium"],
  [false, true, undefined, "stability-stable-audio-3"],
  [false, false, undefined, "stable-audio-3-medium"],
])("picks for local %s, Stability %s and the status %o", (local, stability, cloud, picked) => {
  expect(pickDefaultSongModel(local, stability, cloud)).toBe(picked);
});

it("offers only the local model while cloud generation is off", () => {
  expect(songModelsForCloudFeature(false).map(({ id }) => id)).toEqual(["stable-audio-3-medium"]);
});
