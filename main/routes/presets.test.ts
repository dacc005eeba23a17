/*
 * Checks preset drafts in two ways: by calling the parser of each kind directly, and by sending
 * drafts through the preset routes to a test database. Both parts start from one valid draft per
 * kind and spread changes over it. Drafts have to come back exactly as typed, while preset names
 * are normalized, so the two are compared differently.
 */
import { randomUUID } from "node:crypto";
import { describe, expect, it } from "vitest";
import {
  MUSIC_ADVANCED_FIELDS,
  SOUND_FX_ADVANCED_FIELDS,
} from "../../shared/kinds/generated-audio-presets";
import { useTestDatabase } from "../db/testing/test-database";
import { samplePresetDraft } from "../generated-audio/samples/sample-presets";
import { soundFxPresetDraft } from "../generated-audio/sound-fx/sound-fx-presets";
import { tonePresetDraft } from "../generated-audio/tones/tone-presets";
import { samplesRouter } from "./samples";
import { soundFxRouter } from "./sound-fx";
import { serveRouter } from "./testing/serve-router";
import { tonesRouter } from "./tones";

/** Every field holds another text, so that two swapped columns show. */
const typed = (fields: readonly string[]) => ({
  ...Object.fromEntries(fields.map((field) => [field, ` my ${field} `])),
  seed: " 0x2A ",
});
/**
 * The outer spaces and the tab have to survive storage, as the route tests compare the returned
 * draft with this one. The 7.5 seconds lie within the ranges of both samples and tones.
 */
const prompted = { prompt: "  as\ttyped ", mode: "simple", durationSeconds: 7.5 };
const music = {
  ...prompted,
  tempoBpm: 96,
  musicalKey: "C♯ minor",
  advanced: typed(MUSIC_ADVANCED_FIELDS),
};
/**
 * The Lyria test builds on this draft too, and expects exactly it back once the Lyria settings are
 * dropped.
 */
const sample = {
  ...music,
  modelId: "stable-audio-3-small-music",
  type: "instrument",
  playbackIntent: "loop",
};
const tone = {
  ...music,
  modelId: "stable-audio-3-medium",
  type: "alarm",
  openingStyle: "immediate",
  endingStyle: "loopable",
};
const soundFx = {
  ...prompted,
  modelId: "stable-audio-3-small-sfx",
  playbackIntent: "one-shot",
  style: "designed",
  advanced: typed(SOUND_FX_ADVANCED_FIELDS),
};

describe("drafts", () => {
  const kinds = {
    sample: { parse: samplePresetDraft, draft: sample },
    tone: { parse: tonePresetDraft, draft: tone },
    soundFx: { parse: soundFxPresetDraft, draft: soundFx },
  };
  // The upper bound is 2^31 − 1. The seed in the valid drafts, ` 0x2A `, is 42 in hexadecimal with
  // spaces around it; it passes and is kept as text.
  const seedRule = "advanced.seed must be an integer between 0 and 2147483647.";

  // A row gives the kind, the changes to the draft, the changes to its advanced settings and a
  // part of the message. Rows with two faults fix which one is reported: an unexpected `title`
  // wins over an empty `mode`, and a duration of 121 over a prompt that is no string.
  it.each<[keyof typeof kinds, object, object, string]>([
    ["sample", { title: "", mode: "" }, {}, "Unexpected Sample preset draft field: title."],
    [
      "sample",
      { durationSeconds: 121, prompt: 1 },
      {},
      "durationSeconds must be between 1 and 120.",
    ],
    ["sample", { tempoBpm: 120.5 }, {}, "tempoBpm must be an integer between 40 and 240."],
    ["sample", { prompt: "a\0" }, {}, "prompt must be a string of at most 4000 characters."],
    ["sample", { advanced: null }, {}, "Sample preset advanced settings must be an object."],
    ["sample", {}, { seed: "4.5" }, seedRule],
    ["sample", {}, { seed: "abc" }, seedRule],
    ["sample", {}, { seed: "1".repeat(33) }, "advanced.seed must be a string of at most 32"],
    ["tone", { durationSeconds: 4 }, {}, "durationSeconds must be between 5 and 30."],
    ["tone", { endingStyle: "fade", prompt: 1 }, {}, "endingStyle is not supported."],
    ["tone", {}, { mood: "\0" }, "advanced.mood must be a string of at most 4000 characters."],
    ["soundFx", { modelId: "lyria-3.5" }, {}, "modelId is not supported for Sound FX."],
    ["soundFx", {}, { genre: "" }, "Unexpected Sound FX preset advanced setting field: genre."],
    ["soundFx", {}, { mood: "m".repeat(161) }, "mood must be at most 160 characters"],
    ["soundFx", { prompt: "a\u200b" }, {}, "prompt contains unsupported characters"],
  ])("refuses a %s with %j %j", (kind, change, advanced, message) => {
    const { parse, draft } = kinds[kind];
    // `change` is spread last so that a row can replace `advanced` as a whole, as the one with
    // null does. Changes from the `advanced` column are merged instead, which leaves the other
    // settings valid.
    const changed = { ...draft, advanced: { ...draft.advanced, ...advanced }, ...change };
    // The code is the same for all three kinds; the message only has to contain the given text.
    expect(() => parse(changed)).toThrow(
      expect.objectContaining({
        code: "invalid_preset",
        message: expect.stringContaining(message),
      }),
    );
  });
});

describe("routes", () => {
  useTestDatabase();

  it.each([
    { label: "Sample", router: samplesRouter, draft: sample },
    { label: "Sound FX", router: soundFxRouter, draft: soundFx },
    { label: "Tone", router: tonesRouter, draft: tone },
  ])(
    "keeps a $label preset as it was typed, until it is deleted",
    async ({ label, router, draft }) => {
      const api = await serveRouter("/api", router);
      // The name has a leading space, a full-width W and two inner spaces. It comes back as "Warm
      // Pad", so "warm pad" below collides with it in spite of the capitals.
      const { status, body } = await api.post("/presets", { name: " Ｗarm  Pad", draft });
      expect([status, body.preset.name, body.preset.draft]).toEqual([201, "Warm Pad", draft]);
      expect(await api.post("/presets", { name: "warm pad", draft })).toEqual({
        status: 409,
        body: {
          error: `A ${label} preset named “warm pad” already exists.`,
          code: "preset_name_conflict",
        },
      });

      const path = `/presets/${body.preset.id}`;
      // Only the draft is sent, so the name and `createdAt` stay as they were. An empty prompt is
      // fine in a preset.
      await api.put(path, { draft: { ...draft, prompt: "" } });
      await api.post("/presets", { name: "airy", draft });
      expect((await api.get("/presets")).body.presets).toMatchObject([
        { name: "airy" },
        { name: "Warm Pad", createdAt: body.preset.createdAt, draft: { prompt: "" } },
      ]);

      expect((await api.delete(path)).body).toEqual({ deleted: true });
      // Deleting twice is an error the second time, not a silent success.
      expect((await api.delete(path)).body.error).toBe(`${label} preset not found.`);
    },
  );

  it("keeps Lyria's settings only with a Lyria model", async () => {
    const api = await serveRouter("/api", samplesRouter);
    const lyrics = { lyricsMode: "custom", lyricsText: "la la", targetDurationSeconds: 60 };
    const draft = { ...sample, ...lyrics, modelId: "lyria-3.5" };
    const { preset } = (await api.post("/presets", { name: "Sung", draft })).body;
    // `vocalArrangement` was not sent; it is filled in for a Lyria model.
    expect(preset.draft).toEqual({ ...draft, vocalArrangement: "accompanied" });

    // Builds on the draft as it was sent, so the lyrics settings go along with every change of
    // model.
    const put = (change: object) =>
      api.put(`/presets/${preset.id}`, { draft: { ...draft, ...change } });
    // With a model that is not Lyria the lyrics settings are dropped rather than refused, which
    // leaves the plain sample draft.
    expect((await put({ modelId: sample.modelId })).body.preset.draft).toEqual(sample);
    // Here the settings do not fit the model, and the refusal carries the code of a sample request
    // instead of `invalid_preset`.
    expect((await put({ modelId: "lyria-3-clip-preview" })).body.code).toBe(
      "invalid_sample_request",
    );
  });

  it("refuses bad names, ids and bodies, and stores nothing", async () => {
    const api = await serveRouter("/api", samplesRouter);
    const create = (name: unknown) => api.post("/presets", { name, draft: sample });
    const lengthRule = "Preset name must contain between 1 and 80 characters.";
    // The requests start while this list is built. "İ" becomes two characters in lower case, so 41
    // of them make 82, over the limit of 80. The last row has a bad id and a bad draft, and the id
    // is reported.
    const refusals = [
      [create("  "), lengthRule],
      [create("İ".repeat(41)), lengthRule],
      [create("a\tb"), "Preset name must be text without control characters."],
      [api.post("/presets", []), "Preset request must be an object."],
      [
        api.put(`/presets/${randomUUID()}`, { name: "a", draft: sample }),
        "Preset request fields are invalid.",
      ],
      [api.put("/presets/1", { draft: null }), "Preset identifier is invalid."],
    ] as const;
    for (const [answer, error] of refusals)
      expect(await answer).toMatchObject({ status: 400, body: { error } });
    // Read only after the loop has awaited every refusal, so a preset stored by one of them would
    // show.
    expect((await api.get("/presets")).body).toEqual({ presets: [] });
  });
});
