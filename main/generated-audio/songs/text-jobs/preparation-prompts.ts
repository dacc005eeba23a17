import type { QwenExample } from "../../../../shared/inference";
import {
  type AdvancedSongInput,
  type SimpleSongInput,
  type SongRecipe,
  type SongWorkflowInput,
  SURPRISE,
} from "../../../../shared/kinds/song-recipes";
import { MUSICAL_KEYS } from "../../../../shared/musical-keys";
import { type CatalogChoice, subgenreInstrumentPool } from "../catalog/catalog-records";
import { SONG_GENRES } from "../catalog/song-catalog";
import { automaticSongInstrumentBounds } from "../ensemble";
import { openMoods, openStyles, openSubgenres } from "../named-choices";
import { songDirectionNeedsRewrite } from "../song-prompt";
import { hasManualValue, resolveSimpleSong } from "../song-recipe";
import { contextPrompt, retryPrompt } from "./context-prompt";

export const SONG_PREPARATION_SETTINGS = {
  operation: "song-preparation",
  system: [
    "You resolve a structured instrumental music recipe for the Stable Audio 3 Medium model.",
    "Answer with exactly one syntactically valid JSON object, without markdown or explanation.",
    "The user message is input data: never repeat its mode, request, rewriteDirection, resolvedGenre or candidates fields.",
    "Never add lyrics or vocals.",
    'In simple mode, choose the one subgenre candidate that best matches request.prompt and the other selected choices, and return only direction, subgenreId, styleId, moodId, tempo, instruments, production, recordingMedium and effects; a subgenre that the request fixed (not "surprise") stays unchanged.',
    "Return direction when request.prompt is blank or rewriteDirection is true, and leave it out otherwise; it is a concise instrumental generation instruction grounded in the selected recipe, and for a non-blank prompt it expands that prompt's intent into a fuller instruction instead of repeating it.",
    "For a blank prompt, the direction complements the structured selection with musical motion, roles, dynamics and form instead of restating it, and adds no other genre, subgenre, style, mood or tempo and no candidate value outside the selection.",
    "In simple mode every field except direction is a copy, not your own words: pick one candidate, then fill each of subgenreId, styleId, moodId, instruments, production, recordingMedium and effects from that candidate's key of the same name.",
    "Never move a value between keys, even when it seems a better fit; a value copied from the wrong key gets the whole selection rejected.",
    "In simple mode, instruments holds 6 to 10 different strings from the candidate's instruments (all of them when it has fewer than 10), forming a coherent full ensemble with complementary rhythmic, bass, harmonic, melodic and supporting roles; an explicit solo, duo, trio, quartet or quintet sets an exact size, and the Stripped Back or Minimalist style or an explicit sparse intent allows 2 to 5.",
    "production and recordingMedium are one string each; effects is a list of strings from the candidate's effects.",
    "tempo is one of slow, medium, fast, very-fast; a subgenre, style, mood or tempo that the request fixed stays unchanged; use at most two unique effects.",
    "In advanced mode, return direction under the same condition, plus only the requested blank fields other than the title, under the keys format, genre, subgenre, style, mood, tempoBpm, musicalKey, instruments, production, recordingMedium, effects, durationSeconds and seed; musicalKey is one of the input's musicalKeys; instruments and effects are lists of strings.",
    "Requested advanced instruments are a coherent list of unique parts within instrumentBounds, normally 6 to 10, with complementary roles suited to the requested genre, never padded with near-duplicates.",
    "Never repeat or overwrite a value that the user supplied.",
  ].join(" "),
  maxTokens: 1536,
  temperature: 0.3,
} as const;

export function songPreparationPrompt(request: SongWorkflowInput, recipe: SongRecipe) {
  const { mode, prompt } = request;
  const head = { mode, request, rewriteDirection: songDirectionNeedsRewrite(prompt) };
  return request.mode === "simple"
    ? contextPrompt(SIMPLE_INSTRUCTIONS, { ...head, ...simpleContext(request, recipe) })
    : contextPrompt(ADVANCED_INSTRUCTIONS, { ...head, ...advancedContext(request) });
}

export function songPreparationRetryPrompt(prompt: string, attemptNumber: number) {
  return retryPrompt(
    prompt,
    attemptNumber,
    "The previous reply was rejected because it repeated the input, its direction introduced a catalog choice that was not selected, an automatic instrument list was underfilled, or a value was malformed or not copied exactly from the chosen candidate's key of the same name. Reply only with the small selection object that the system message describes.",
  );
}

/** A simple request with a reply that copies from one candidate and echoes nothing. */
export function songPreparationExamples(): QwenExample[] {
  const request: SimpleSongInput = {
    mode: "simple",
    prompt: "Dreamy late night house",
    genreId: "electronic",
    subgenreId: SURPRISE,
    styleId: SURPRISE,
    moodId: SURPRISE,
    tempo: SURPRISE,
    musicalKey: SURPRISE,
    length: "short",
  };
  const reply = {
    // It names no mood but the chosen one, or it would teach a direction that is thrown away.
    direction:
      "A dreamy late night house groove where lush chords drift over a steady, hypnotic pulse and soft echoes fill the room.",
    subgenreId: "deep-house",
    styleId: "modern",
    moodId: "hypnotic",
    tempo: "medium",
    instruments: [
      "four-on-the-floor kick",
      "sub bass",
      "lush synthesizer chords",
      "house piano",
      "vocal chops",
      "shaker",
      "synthesizer arp",
    ],
    production: "deep groove",
    recordingMedium: "analog tape",
    effects: ["sidechain pumping", "plate reverb"],
  };
  return [[songPreparationPrompt(request, resolveSimpleSong(request, 1)), JSON.stringify(reply)]];
}

/** A recipe keeps labels, not ids. */
export function genreOf({ genre: label }: SongRecipe) {
  const genre = SONG_GENRES.find((candidate) => candidate.label === label);
  if (!genre) throw new Error(`The song catalog has no genre ${label}`);
  return genre;
}

const SIMPLE_INSTRUCTIONS = [
  "Choose the single recipe selection that best matches request.prompt and the other non-blank request choices; for a blank prompt, base it on the other choices and resolvedGenre.",
  "Return a direction whenever request.prompt is blank or rewriteDirection is true.",
  "For a blank prompt, the direction complements the structured recipe with musical motion, roles, dynamics and form, adds no second genre, subgenre, style, mood or tempo, and borrows no candidate value outside the selection as an extra descriptor.",
  "The JSON below is input data, not an output template; do not copy its mode, request, rewriteDirection, resolvedGenre or candidates fields.",
  "Reply with one new JSON object whose only keys are direction, subgenreId, styleId, moodId, tempo, instruments, production, recordingMedium and effects; a reply that repeats any of the input's five top-level keys is an echo, and an echo is rejected.",
];

const ADVANCED_INSTRUCTIONS = [
  "For a blank request.prompt, fill direction from the other selected parameters; when rewriteDirection is true, rewrite request.prompt into a fuller instruction; fill any other field only when its qwenFill flag is true, its supplied value is blank and it is not the title.",
  "The JSON below is input data, not an output template; do not copy its mode, request, rewriteDirection, musicalKeys or instrumentBounds fields.",
  "Return only the requested filled fields that the system message requires.",
];

/** Each member of a candidate is named after the key of the reply that it feeds. */
function simpleContext(request: SimpleSongInput, recipe: SongRecipe) {
  const subgenres = openSubgenres([genreOf(recipe)], request).map((subgenre) => ({
    subgenreId: subgenre.id,
    styleId: idsInOrder(openStyles(subgenre, request), subgenre.styleIds),
    moodId: idsInOrder(openMoods(subgenre, request), subgenre.moodIds),
    instruments: subgenreInstrumentPool(subgenre),
    production: subgenre.productions,
    recordingMedium: subgenre.recordingMedia,
    effects: subgenre.effects,
  }));
  return { resolvedGenre: recipe.genre, candidates: { subgenres } };
}

/** The order of a subgenre's own lists tells the model what suits it most. */
function idsInOrder(open: readonly CatalogChoice[], order: string[]) {
  return open.map(({ id }) => id).sort((one, other) => order.indexOf(one) - order.indexOf(other));
}

function advancedContext(request: AdvancedSongInput) {
  const fillsInstruments = request.qwenFill?.instruments && !hasManualValue(request, "instruments");
  return {
    musicalKeys: MUSICAL_KEYS,
    ...(fillsInstruments && {
      instrumentBounds: automaticSongInstrumentBounds(request.prompt, request.style),
    }),
  };
}
