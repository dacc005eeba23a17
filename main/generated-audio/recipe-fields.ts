import { InvalidRequestError } from "../../shared/errors";
import {
  finiteNumber,
  integerBetween,
  limitedText,
  memberOf,
  numberBetween,
  requireString,
  supportedText,
} from "../../shared/fields";
import {
  type AdvancedInput,
  GENERATION_MODES,
  MAX_PROMPT_LENGTH,
  MAX_RECIPE_LIST_ITEMS,
  MAX_RECIPE_LIST_LENGTH,
  MAX_RECIPE_TEXT_LENGTH,
  MAX_SEED,
  PLAYBACK_INTENTS,
} from "../../shared/kinds/generated-audio-recipes";
import { CONTROL_OR_FORMAT_CHARACTER, collapseWhitespace } from "../../shared/text";

/** A request whose values nobody has vouched for yet. */
export type Unchecked<Input> = { readonly [Field in keyof Input]?: unknown };

export const UNSUPPORTED_IN_PROMPT = /(?![\t\n\r])[\p{Cc}\p{Cf}]/u;
const UNSUPPORTED_IN_LIST = /(?![\n\r])[\p{Cc}\p{Cf}]/u;

export function normalizePrompt(value: unknown) {
  const prompt = collapseWhitespace(
    supportedText("prompt", requireString("prompt", value), UNSUPPORTED_IN_PROMPT),
  );
  if (prompt === "") throw new InvalidRequestError("Prompt is required");
  return limitedText("prompt", prompt, MAX_PROMPT_LENGTH);
}

/** A short optional text; null when it says nothing. */
export function boundedText(field: string, value: unknown) {
  const text = requireString(field, value ?? "");
  if (text.trim() === "") return null;
  supportedText(field, text, CONTROL_OR_FORMAT_CHARACTER);
  return limitedText(field, collapseWhitespace(text), MAX_RECIPE_TEXT_LENGTH);
}

/** The items of a text that lists them between commas or on lines of their own, each once. */
export function textList(field: string, value: unknown) {
  const text = requireString(field, value ?? "");
  if (text.trim() === "") return [];
  supportedText(field, text, UNSUPPORTED_IN_LIST);
  const items = limitedText(field, text, MAX_RECIPE_LIST_LENGTH)
    .split(/[,\n\r]+/)
    .map(collapseWhitespace)
    .filter((item) => item !== "");
  if (items.length > MAX_RECIPE_LIST_ITEMS) {
    throw new InvalidRequestError(`${field} must contain at most ${MAX_RECIPE_LIST_ITEMS} items`);
  }
  return [...new Set(items)];
}

export function generationMode(value: unknown) {
  return memberOf("mode", value, GENERATION_MODES, "must be simple or advanced");
}

export function playbackIntent(value: unknown) {
  return memberOf("playbackIntent", value, PLAYBACK_INTENTS, "must be 'one-shot' or 'loop'");
}

export function durationBetween(value: unknown, minSeconds: number, maxSeconds: number) {
  const seconds = finiteNumber("durationSeconds", value);
  return numberBetween("durationSeconds", seconds, minSeconds, maxSeconds);
}

/** The last members of every kind's recipe: how it is produced, and from which seed. */
export function resolveProduction(input: Unchecked<AdvancedInput>, fallbackSeed: number) {
  return {
    production: boundedText("production", input.production),
    recordingMedium: boundedText("recordingMedium", input.recordingMedium),
    effects: textList("effects", input.effects),
    seed: integerBetween("seed", input.seed ?? fallbackSeed, 0, MAX_SEED),
  };
}

/** A simple request may not carry an advanced field at all, not even as null. */
export function refuseAdvancedFields(input: { mode?: unknown }, fields: readonly string[]) {
  const field = input.mode === "simple" && fields.find((name) => Object.hasOwn(input, name));
  if (field) throw new InvalidRequestError(`${field} is only supported in advanced mode`);
}
