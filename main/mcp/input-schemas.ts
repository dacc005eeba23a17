/*
 * Defines and checks the input of the generation tools, one schema for each kind of audio. Shared
 * groups of fields are spread into the schemas, and a second function per schema reports what
 * single fields can't show: whether title and tags fit a new or an existing project, and whether
 * the recipe holds. For the latter it runs the kind's own resolver and prompt compiler, or the
 * Lyria parser, and keeps only the refusal. Songs and samples have two schemas, one for local
 * models and one for Lyria, brought together by `chosenByModel`.
 */
import * as z from "zod";
import { errorMessage } from "../../shared/errors";
import { type GeneratedAudioProjectKind, MAX_PROJECT_TAGS } from "../../shared/generated-audio";
import {
  MAX_PROMPT_LENGTH,
  MAX_RECIPE_LIST_LENGTH,
  MAX_RECIPE_TEXT_LENGTH,
  MAX_SEED,
  MAX_TEMPO_BPM,
  MIN_TEMPO_BPM,
  PLAYBACK_INTENTS,
  SAMPLE_GENERATION_TYPES,
  SAMPLE_MODEL_IDS,
  SOUND_FX_MODEL_IDS,
} from "../../shared/kinds/generated-audio-recipes";
import {
  SONG_AUDIO_INPUT_STRENGTH_MAX,
  SONG_AUDIO_INPUT_STRENGTH_MIN,
} from "../../shared/kinds/song-audio-inputs";
import { SONG_MODEL_IDS } from "../../shared/kinds/song-models";
import {
  TONE_ENDING_STYLES,
  TONE_GENERATION_TYPES,
  TONE_MODEL_IDS,
  TONE_OPENING_STYLES,
} from "../../shared/kinds/tone-types";
import {
  isLyriaModelId,
  LYRIA_MODEL_IDS,
  LYRICS_MODES,
  MAX_LYRICS_LENGTH,
  MAX_TARGET_DURATION_SECONDS,
  parseLyriaGenerationSettings,
  VOCAL_ARRANGEMENTS,
} from "../../shared/lyria";
import { MUSICAL_KEYS } from "../../shared/musical-keys";
import {
  compileSamplePrompt,
  resolveSampleRecipe,
} from "../generated-audio/samples/sample-generation";
import { compileSongPrompt } from "../generated-audio/songs/song-prompt";
import { resolveAdvancedSong } from "../generated-audio/songs/song-recipe";
import {
  compileSoundFxPrompt,
  resolveSoundFxRecipe,
} from "../generated-audio/sound-fx/sound-fx-generation";
import { compileTonePrompt, resolveToneRecipe } from "../generated-audio/tones/tone-generation";
import { chosenByModel, type Problem, toolInput } from "./tool-input";

// What an AI client must say to have audio made. It chooses every value itself.

const PLACEHOLDER =
  /^(auto|automatic|random|surprise|default|qwen|n\/a|none|null|undefined|unspecified)$/i;
/** Those of ASCII, without tab and line breaks. */
const CONTROL_CHARACTER = /(?![\t\n\r\x80-\x9f])\p{Cc}/u;

/**
 * Trimming comes first, so three spaces count as blank and " Auto " as a placeholder. The
 * placeholder pattern covers the whole text: "random" is refused, "random arpeggios" passes.
 */
function creativeText(maxLength = MAX_RECIPE_TEXT_LENGTH) {
  return z
    .string()
    .trim()
    .min(1, "Choose a concrete value; blank values cannot be autofilled.")
    .max(maxLength)
    .refine(
      (text) => !PLACEHOLDER.test(text),
      "Choose a concrete value instead of an automatic-selection placeholder.",
    )
    .refine((text) => !CONTROL_CHARACTER.test(text), "Control characters are not supported.");
}

const text = creativeText();
/**
 * Checks the entries one by one, since the whole-text check would let "piano, auto" through. A
 * trailing comma leaves an empty entry, so "piano, bass," is refused too.
 */
const listText = creativeText(MAX_RECIPE_LIST_LENGTH).refine(
  (list) =>
    list.split(/[,\r\n]/).every((entry) => entry.trim() !== "" && !PLACEHOLDER.test(entry.trim())),
  "Every list entry must contain a concrete value.",
);

export const uuidSchema = z.uuid();

/**
 * Title and project are both optional here because which one is needed depends on the other.
 * `target` decides that.
 */
const request = {
  requestId: uuidSchema.describe(
    "A new UUID for this operation. Reuse it with identical parameters if a response is lost; never reuse it for a different generation.",
  ),
  projectId: uuidSchema
    .optional()
    .describe("Existing project to receive a variation. Omit to create an item."),
  title: text
    .optional()
    .describe(
      "Required for a new item. Choose a title if the user did not supply one. Omit for an existing project.",
    ),
  prompt: creativeText(MAX_PROMPT_LENGTH).describe(
    "Fully authored audio direction. Preserve user intent and expand it yourself; Tolmira will not use Qwen.",
  ),
};

const common = {
  ...request,
  durationSeconds: z.number().min(1).max(380),
  seed: z
    .int()
    .min(0)
    .max(MAX_SEED)
    .describe("Choose an explicit integer seed, including when the user asks for random results."),
};

const production = {
  production: text,
  recordingMedium: text,
  effects: listText.describe(
    "Explicit effects. For no effects, use a concrete value such as 'dry, no added effects'.",
  ),
};

const musical = {
  format: text,
  genre: text,
  subgenre: text,
  style: text,
  mood: text,
  tempoBpm: z.int().min(MIN_TEMPO_BPM).max(MAX_TEMPO_BPM),
  musicalKey: z.enum(MUSICAL_KEYS),
  instruments: listText,
  ...production,
};

/**
 * Has neither `seed` nor `durationSeconds`, unlike `common`: a length can only be asked for
 * through `targetDurationSeconds`.
 */
const lyriaCommon = {
  targetDurationSeconds: z
    .int()
    .min(1)
    .max(MAX_TARGET_DURATION_SECONDS)
    .optional()
    .describe(
      "Lyria 3.5 only: approximate duration requested through the prompt; the full output is retained. Omit to use the musical direction.",
    ),
  ...request,
  ...musical,
  modelId: z.enum(LYRIA_MODEL_IDS),
  vocalArrangement: z
    .enum(VOCAL_ARRANGEMENTS)
    .optional()
    .describe(
      "A cappella requires generated or custom lyrics and omits instrument and accompaniment instructions.",
    ),
  lyricsMode: z.enum(LYRICS_MODES),
  lyricsText: z
    .string()
    .max(MAX_LYRICS_LENGTH)
    .describe(
      "Custom lyrics with section labels, or an empty string for instrumental or generated lyrics.",
    ),
};

/**
 * Tags are optional in the schema, though a new item needs them: `taggedTarget` refuses their
 * absence there and their presence for an existing project.
 */
const playbackAndTags = {
  playbackIntent: z.enum(PLAYBACK_INTENTS),
  tags: z
    .array(creativeText(40))
    .min(1)
    .max(MAX_PROJECT_TAGS)
    .optional()
    .describe(
      "Required for new Samples/SFX; choose 1–5 distinct tags. Omit for existing projects.",
    ),
};

const sampleType = z.enum(SAMPLE_GENERATION_TYPES);

/**
 * The compiled prompt is thrown away. Compiling it here makes a recipe that can't be resolved fail
 * as an input problem, under the seed the call names.
 */
const stableSampleSchema = toolInput(
  {
    ...common,
    ...musical,
    modelId: stableModel(SAMPLE_MODEL_IDS),
    type: sampleType,
    ...playbackAndTags,
  },
  (input) => [
    ...taggedTarget(input),
    ...recipeCheck(() =>
      compileSamplePrompt(input.prompt, resolveSampleRecipe(workflowOf(input), input.seed)),
    ),
  ],
);

const lyriaSampleSchema = toolInput(
  { ...lyriaCommon, type: sampleType, ...playbackAndTags },
  (input) => [...taggedTarget(input), ...recipeCheck(() => parseLyriaGenerationSettings(input))],
);

const sfxSchema = toolInput(
  {
    ...common,
    modelId: z.enum(SOUND_FX_MODEL_IDS),
    style: z.enum(["natural", "cinematic", "designed"]),
    mood: text,
    ...production,
    ...playbackAndTags,
  },
  (input) => [
    ...taggedTarget(input),
    ...recipeCheck(() =>
      compileSoundFxPrompt(input.prompt, resolveSoundFxRecipe(workflowOf(input), input.seed)),
    ),
  ],
);

/**
 * Tones carry no tags, so only the title is checked against the project.
 */
const toneSchema = toolInput(
  {
    ...common,
    ...musical,
    modelId: z.enum(TONE_MODEL_IDS),
    type: z.enum(TONE_GENERATION_TYPES),
    openingStyle: z.enum(TONE_OPENING_STYLES),
    endingStyle: z.enum(TONE_ENDING_STYLES),
  },
  (input) => [
    ...target(input),
    ...recipeCheck(() =>
      compileTonePrompt(input.prompt, resolveToneRecipe(workflowOf(input), input.seed)),
    ),
  ],
);

/**
 * `durationSeconds` has to follow the spread of `common`, whose range of 1 to 380 it replaces with
 * 120 to 380. A song of 90 seconds is refused here.
 */
const stableSongSchema = toolInput(
  {
    ...common,
    durationSeconds: z.number().min(120).max(380),
    ...musical,
    modelId: stableModel(SONG_MODEL_IDS),
    audioInputId: uuidSchema.optional(),
    audioInputStrength: z
      .number()
      .min(SONG_AUDIO_INPUT_STRENGTH_MIN)
      .max(SONG_AUDIO_INPUT_STRENGTH_MAX)
      .optional(),
  },
  (input) => [
    ...target(input),
    ...problemIf(
      (input.audioInputId === undefined) !== (input.audioInputStrength === undefined),
      "audioInputStrength",
      "Supply audioInputId and audioInputStrength together, or omit both.",
    ),
    ...recipeCheck(() =>
      compileSongPrompt(
        input.title ?? "",
        input.prompt,
        resolveAdvancedSong(workflowOf(input), input.seed),
      ),
    ),
  ],
);

const lyriaSongSchema = toolInput(lyriaCommon, (input) => [
  ...target(input),
  ...recipeCheck(() => parseLyriaGenerationSettings(input)),
]);

export const generationSchemas = {
  song: chosenByModel(stableSongSchema, lyriaSongSchema),
  sample: chosenByModel(stableSampleSchema, lyriaSampleSchema),
  "sound-fx": sfxSchema,
  tone: toneSchema,
} satisfies Record<GeneratedAudioProjectKind, unknown>;

/** What a generation call says about where its result goes, and nothing about its sound. */
export interface GenerationTarget {
  requestId: string;
  projectId?: string;
  title?: string;
  tags?: string[];
}

/** The call as the kind's own resolver and starter take it. */
export function workflowOf<Input extends GenerationTarget>(input: Input) {
  const { requestId: _request, projectId: _project, title: _title, tags: _tags, ...fields } = input;
  return { ...fields, mode: "advanced" as const };
}

/** A model that is neither kind's ends up here, so the refusal names them all. */
function stableModel<const Id extends string>(modelIds: readonly Id[]) {
  // Only the ids that aren't Lyria's are accepted, while the message lists the full set it was
  // given.
  const stableIds = modelIds.filter((id) => !isLyriaModelId(id));
  return z.enum(stableIds, `Choose one of: ${modelIds.join(", ")}.`);
}

/**
 * Exactly one of the two must be given: a project id for a variation, or a title for a new item.
 * Both together are refused, and so is neither.
 */
function target({ projectId, title }: GenerationTarget) {
  return [
    ...problemIf(!projectId && !title, "title", "Choose a title for the new item."),
    ...problemIf(projectId && title, "title", "Existing project titles are retained; omit title."),
  ];
}

/**
 * Adds the same either-or rule for tags. A call with neither project, title nor tags gets two
 * problems at once.
 */
function taggedTarget(input: GenerationTarget) {
  const { projectId, tags } = input;
  return [
    ...target(input),
    ...problemIf(!projectId && !tags, "tags", "Choose 1–5 tags for the new item."),
    ...problemIf(projectId && tags, "tags", "Existing project tags are retained; omit tags."),
  ];
}

/** A recipe's refusal begins with its field, where it is about one. */
function recipeCheck(check: () => unknown): Problem[] {
  // The check's result is ignored; only a throw counts. An error without a message still yields a
  // problem, under a general text.
  try {
    check();
    return [];
  } catch (error) {
    const message = errorMessage(error, "") || "Invalid generation recipe";
    // "tempoBpm must be whole" would be filed under `tempoBpm`. A message that doesn't open with
    // one word followed by must, is or cannot gets an empty field.
    return [{ field: /^(\w+) (?:must|is|cannot)/.exec(message)?.[1] ?? "", message }];
  }
}

/**
 * Returns a list, so that callers can spread the result whether or not there is a problem. The
 * condition goes by truthiness: an empty title counts as missing.
 */
function problemIf(condition: unknown, field: string, message: string): Problem[] {
  return condition ? [{ field, message }] : [];
}
