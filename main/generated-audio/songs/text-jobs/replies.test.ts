import { describe, expect, it } from "vitest";
import type { SongWorkflowInput } from "../../../../shared/kinds/song-recipes";
import { resolveAdvancedSong, resolveSimpleSong } from "../song-recipe";
import {
  advancedSong,
  CLASSIC_ROCK_REPLY,
  FULL_DIRECTION,
  simpleSong,
} from "../testing/song-requests";
import {
  songPreparationExamples,
  songPreparationPrompt,
  songPreparationRetryPrompt,
} from "./preparation-prompts";
import { applyPreparedSong, preparedSongDirection } from "./prepared-song";
import { preparedSongTitle, songTitlePrompt } from "./song-titles";

function answered(request: SongWorkflowInput, reply: object | string) {
  const fallbackRecipe =
    request.mode === "simple" ? resolveSimpleSong(request, 0) : resolveAdvancedSong(request, 0);
  const first = songPreparationPrompt(request, fallbackRecipe);
  const preparationPrompt = songPreparationRetryPrompt(songPreparationRetryPrompt(first, 2), 3);
  expect(preparationPrompt.match(/^Attempt \d/gm)).toEqual(["Attempt 3"]);
  const text =
    typeof reply === "string" ? reply : `Sure!\n\`\`\`json\n${JSON.stringify(reply)}\n\`\`\``;
  return { text, preparationPrompt, fallbackRecipe };
}

describe("a simple reply", () => {
  it("changes what was left open, within the subgenre's own lists", () => {
    const prepared = applyPreparedSong(answered(simpleSong({ tempo: "fast" }), CLASSIC_ROCK_REPLY));
    expect(prepared?.recipe).toMatchObject({
      style: "1960s",
      mood: "Driving",
      tempoBpm: 130,
      effects: ["tape delay", "guitar chorus"],
      sources: { subgenre: "stock", style: "qwen", tempo: "stock", instruments: "qwen" },
    });
    expect(prepared?.recipe.instruments).toHaveLength(6);
    expect(prepared?.recipe.instruments.slice(2, 4)).toEqual([
      "rhythm electric guitar",
      "clavinet",
    ]);
  });

  it("gets the tempo nearest to its own that suits the words", () => {
    const request = simpleSong({ prompt: "classic rock" });
    const reply = { ...CLASSIC_ROCK_REPLY, tempo: "very-fast" };
    expect(applyPreparedSong(answered(request, reply))?.recipe.tempoChoice).toBe("fast");
  });

  it.each([
    { styleId: "club" },
    { moodId: "ethereal" },
    { tempo: "brisk" },
    { production: "vinyl" },
    { instruments: ["kazoo"] },
    { direction: "" },
    { direction: "Dark riffs" },
  ])("is rejected with %o", (change) => {
    expect(
      applyPreparedSong(answered(simpleSong(), { ...CLASSIC_ROCK_REPLY, ...change })),
    ).toBeNull();
  });

  it("is accepted as the worked example shows it", () => {
    const [preparationPrompt = "", text = ""] = songPreparationExamples()[0] ?? [];
    const fallbackRecipe = resolveSimpleSong(
      simpleSong({ genreId: "electronic", subgenreId: "techno" }),
      1,
    );
    expect(applyPreparedSong({ text, preparationPrompt, fallbackRecipe })).toMatchObject({
      direction: JSON.parse(text).direction,
      recipe: { subgenre: "Deep House" },
    });
  });
});

it.each([
  ["riffs", '{"direction": "Big \\"riffs\\"", "tempo": slow,}', 'Big "riffs"'],
  ["riffs", '{"direction": "a", "direction": "b"}', "riffs"],
  ["riffs", '{"inner": {"direction": "a"}}', "riffs"],
  ["riffs", '{"direction": "a"}]', "riffs"],
  ["riffs", '{"direction": "Dark riffs", "moodId": "raw"}', "riffs"],
  ["", '{"direction": "a"', null],
  [FULL_DIRECTION, '{"direction": "a"}', FULL_DIRECTION],
])("goes on from %j and the reply %s with %j", (prompt, text, direction) => {
  expect(preparedSongDirection(answered(simpleSong({ prompt }), text))).toBe(direction);
});

describe("an advanced reply", () => {
  const qwenFill = {
    genre: true,
    style: true,
    tempo: true,
    musicalKey: true,
    instruments: true,
    duration: true,
    seed: true,
  };
  const request = advancedSong({ genre: "Zydeco", qwenFill });
  const reply = {
    ...{ genre: "Pop", mood: "Dark", style: " Minimalist ", tempoBpm: 90, musicalKey: "F minor" },
    ...{ instruments: ["Piano", "piano", "Bass"], durationSeconds: 150.5, seed: 0 },
  };

  it("fills the flagged blank fields and no others", () => {
    expect(applyPreparedSong(answered(request, reply))?.recipe).toMatchObject({
      ...reply,
      ...{ genre: "Zydeco", mood: null, style: "Minimalist", instruments: ["Piano", "Bass"] },
      sources: { genre: "manual", mood: "default", duration: "qwen" },
    });
  });

  it.each([
    { tempoBpm: 120.5 },
    { seed: -1 },
    { musicalKey: "F# minor" },
    { style: "Lush" },
    { style: " " },
    { instruments: "Piano, Bass" },
  ])("is rejected with %o", (change) => {
    expect(applyPreparedSong(answered(request, { ...reply, ...change }))).toBeNull();
  });
});

it.each([
  [["Alone", "Echoes Above", "Tin  Roof Rain"], "Tin Roof Rain"],
  [["paper, MOON!", "Glass Road", "a b c d e f"], null],
  [[7, `${"a".repeat(59)} b`, "Low Tide"], "Low Tide"],
  [["Low Tide", "High Tide"], null],
])("names a song from %j: %j", (titleCandidates, title) => {
  const recipe = resolveSimpleSong(simpleSong(), 0);
  const titlePrompt = songTitlePrompt({
    userDirection: "{rain}",
    recipe,
    existingTitles: ["Paper Moon"],
  });
  const text = JSON.stringify({ titleCandidates });
  expect(preparedSongTitle({ text, titlePrompt, unavailableTitles: ["Glass Road"] })).toBe(title);
});
