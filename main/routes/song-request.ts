/*
 * Turns the body of a song request into the input of a simple or advanced workflow. Lyria's
 * restrictions are checked first, then the mode, then the field names, and only then the remaining
 * values, so this order decides which refusal a caller sees. The two builders share the model,
 * prompt, title and audio input; a simple song fills gaps in its choices with defaults, while an
 * advanced one leaves them undefined or null.
 */
import { InvalidRequestError } from "../../shared/errors";
import {
  memberOf,
  onlyFields,
  optionalNumber,
  requireBoolean,
  requireRecord,
  requireString,
} from "../../shared/fields";
import { isRfcUuid } from "../../shared/guards";
import {
  type AdvancedSongInput,
  DEFAULT_SIMPLE_SONG_MUSICAL_KEY,
  type SimpleSongInput,
  SONG_LENGTH_IDS,
  SONG_RECIPE_FIELDS,
  SONG_TEMPO_CHOICES,
  type SongWorkflowInput,
  SURPRISE,
} from "../../shared/kinds/song-recipes";
import { isLyriaModelId, parseLyriaGenerationSettings } from "../../shared/lyria";
import { musicalKey, musicalKeyChoice } from "../../shared/musical-keys";
import { LYRIA_SETTING_NAMES } from "../generated-audio/lyria-takes";
import { generationMode } from "../generated-audio/recipe-fields";
import { audioInputStrength } from "../generated-audio/songs/audio-inputs/input-strength";
import { normalizeSongPrompt } from "../generated-audio/songs/song-prompt";
import { hasManualValue, songModelId } from "../generated-audio/songs/song-recipe";
import { SONG_TEXTS } from "../generated-audio/songs/song-texts";
import { refuseUnsupportedByLyria } from "./workflow-request";

// The shape of a request for a song. The language model is shown the record as it is built here,
// so the order of its members, and which of them are absent or null, matter.

type Body = Record<string, unknown>;

const MODE_FIELDS = {
  simple: ["genreId", "subgenreId", "styleId", "moodId", "tempo", "musicalKey", "length"],
  advanced: [
    ...["format", "genre", "subgenre", "style", "mood", "tempoBpm", "musicalKey", "instruments"],
    ...["production", "recordingMedium", "effects", "seed", "durationSeconds", "qwenFill"],
  ],
};

export function songWorkflowInputFromBody(value: unknown, creating: boolean): SongWorkflowInput {
  const body = requireRecord("Song request", value);
  const isLyria = isLyriaModelId(body.modelId);
  // A flag counts as asked for when it is truthy, so flags that are all false get past this check,
  // while { mood: 1 } is refused here before its type is looked at.
  if (isLyria)
    refuseUnsupportedByLyria(SONG_TEXTS, body, Object.values(body.qwenFill ?? {}).some(Boolean));

  const mode = generationMode(body.mode);
  // What is allowed depends on the request: seed is unexpected in a simple song, and title when no
  // song is being created.
  onlyFields("song request", body, [
    ...["mode", "modelId", "prompt", "audioInputId", "audioInputStrength"],
    ...(isLyria ? LYRIA_SETTING_NAMES : []),
    ...(creating ? ["title"] : []),
    ...MODE_FIELDS[mode],
  ]);
  return mode === "simple" ? simpleInput(body) : advancedInput(body, creating);
}

function simpleInput(body: Body): SimpleSongInput {
  const [tempoText, lengthText] = [
    text(body, "tempo") ?? SURPRISE,
    text(body, "length") ?? "medium",
  ];
  const tempo = memberOf("tempo", tempoText, SONG_TEMPO_CHOICES, "must be a valid song option");
  const length = memberOf("length", lengthText, SONG_LENGTH_IDS, "must be a valid song option");
  // Validated here but spread in at the end, which keeps the members in their order. Without an
  // audio input both keys are absent, not null.
  const audioInput = audioInputFields(body);
  // An empty musicalKey isn't replaced by the default, unlike an empty tempo, and musicalKeyChoice
  // refuses it.
  return {
    mode: "simple",
    ...commonFields(body),
    genreId: text(body, "genreId") ?? SURPRISE,
    subgenreId: text(body, "subgenreId") ?? SURPRISE,
    styleId: text(body, "styleId") ?? SURPRISE,
    moodId: text(body, "moodId") ?? SURPRISE,
    tempo,
    musicalKey: musicalKeyChoice(body.musicalKey ?? DEFAULT_SIMPLE_SONG_MUSICAL_KEY),
    length,
    ...audioInput,
  };
}

function advancedInput(body: Body, creating: boolean): AdvancedSongInput {
  // A missing number becomes null, while missing text stays undefined. The map returns the numbers
  // in the order of the names.
  const [durationSeconds, tempoBpm, seed] = ["durationSeconds", "tempoBpm", "seed"].map(
    (field) => optionalNumber(field, body[field]) ?? null,
  );
  const audioInput = audioInputFields(body);
  return {
    mode: "advanced",
    ...commonFields(body),
    format: text(body, "format"),
    genre: text(body, "genre"),
    subgenre: text(body, "subgenre"),
    style: text(body, "style"),
    mood: text(body, "mood"),
    tempoBpm,
    musicalKey: musicalKey(body.musicalKey ?? null, { nullable: true }),
    instruments: text(body, "instruments"),
    production: text(body, "production"),
    recordingMedium: text(body, "recordingMedium"),
    effects: text(body, "effects"),
    seed,
    durationSeconds,
    qwenFill: qwenFill(body, creating),
    ...audioInput,
  };
}

function commonFields(body: Body) {
  const modelId = songModelId(body.modelId);
  return {
    modelId,
    ...(isLyriaModelId(modelId) && parseLyriaGenerationSettings(body)),
    prompt: normalizeSongPrompt(body.prompt),
    title: text(body, "title"),
  };
}

function audioInputFields({ audioInputId = null, audioInputStrength: strength = null }: Body) {
  // The parameter defaults turn missing values into null, so both forms count as absent. A
  // strength of 0 counts as a value.
  if (audioInputId === null && strength === null) return {};
  if (audioInputId === null || strength === null) {
    throw new InvalidRequestError("audioInputId and audioInputStrength must be sent together");
  }
  if (!isRfcUuid(audioInputId)) throw new InvalidRequestError("audioInputId must be a UUID");
  return { audioInputId, audioInputStrength: audioInputStrength(strength) };
}

/** A value of the user's own wins over the flag that would have it filled. */
function qwenFill(body: Body, creating: boolean) {
  if ((body.qwenFill ?? null) === null) return {};
  const fields = creating ? (["title", ...SONG_RECIPE_FIELDS] as const) : SONG_RECIPE_FIELDS;
  const flags = onlyFields("song request", requireRecord("qwenFill", body.qwenFill), fields);
  return Object.fromEntries(
    fields.map((field) => {
      // A flag that isn't sent is false, so the result has an entry for each allowed field.
      const isSet = flags[field] !== undefined && requireBoolean(`qwenFill.${field}`, flags[field]);
      // With genre "Jazz" and its flag set, genre comes out false. A mood of one space doesn't
      // count as a value, so its flag stays true.
      return [field, isSet && !hasManualValue(body, field)];
    }),
  );
}

/** Absent when it is missing, null or empty. */
function text(body: Body, field: string) {
  // Null and missing become an empty string, which passes the type check and then turns undefined.
  // A number, even 0, is refused as not being a string.
  return requireString(field, body[field] ?? "") || undefined;
}
