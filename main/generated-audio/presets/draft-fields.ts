import { isIntegerBetween, isOneOf, isRecord } from "../../../shared/guards";
import { MAX_SEED_TEXT_LENGTH } from "../../../shared/kinds/generated-audio-presets";
import {
  GENERATION_MODES,
  MAX_PROMPT_LENGTH,
  MAX_SEED,
  PLAYBACK_INTENTS,
} from "../../../shared/kinds/generated-audio-recipes";
import { codePointLength } from "../../../shared/text";
import { ServiceError } from "../../frame/service-error";
import { isStorableText } from "../../inference/execution/storable-text";

export class GeneratedAudioPresetError extends ServiceError {
  override name = "GeneratedAudioPresetError";
}

export function invalidPreset(message: string) {
  return new GeneratedAudioPresetError(400, message, "invalid_preset");
}

/** The fields of a draft that has no others than the allowed. A missing one fails its own check. */
export function draftFields(kindLabel: string, value: unknown, allowed: readonly string[]) {
  const label = `${kindLabel} preset draft`;
  return assertOnlyKeys(record(value, label), allowed, label);
}

export function advancedTexts<Field extends string>(
  kindLabel: string,
  value: unknown,
  fields: readonly Field[],
) {
  const label = `${kindLabel} preset advanced setting`;
  const given = assertOnlyKeys(record(value, `${label}s`), fields, label);
  const texts = Object.fromEntries(
    fields.map((field) => {
      const maximum = field === "seed" ? MAX_SEED_TEXT_LENGTH : MAX_PROMPT_LENGTH;
      return [field, stringValue(given[field], `advanced.${field}`, maximum)];
    }),
  );
  const seed = texts.seed?.trim();
  if (seed && !isIntegerBetween(Number(seed), 0, MAX_SEED)) {
    throw invalidPreset(`advanced.seed must be an integer between 0 and ${MAX_SEED}.`);
  }
  return texts as Record<Field, string>;
}

export function modeValue(value: unknown) {
  return choice(value, GENERATION_MODES, "mode must be simple or advanced.");
}

export function playbackIntentValue(value: unknown) {
  return choice(value, PLAYBACK_INTENTS, "playbackIntent must be one-shot or loop.");
}

export function supported<const T>(value: unknown, field: string, members: readonly T[]) {
  return choice(value, members, `${field} is not supported.`);
}

export function choice<const T>(value: unknown, members: readonly T[], refusal: string): T {
  if (!isOneOf(value, members)) throw invalidPreset(refusal);
  return value;
}

export function stringValue(value: unknown, field: string, maximum = MAX_PROMPT_LENGTH) {
  if (typeof value === "string" && codePointLength(value) <= maximum && isStorableText(value))
    return value;
  throw invalidPreset(`${field} must be a string of at most ${maximum} characters.`);
}

export function numberValue(value: unknown, field: string, minimum: number, maximum: number) {
  if (typeof value === "number" && value >= minimum && value <= maximum) return value;
  throw invalidPreset(`${field} must be between ${minimum} and ${maximum}.`);
}

export function integerValue(value: unknown, field: string, minimum: number, maximum: number) {
  const number = numberValue(value, field, minimum, maximum);
  if (Number.isInteger(number)) return number;
  throw invalidPreset(`${field} must be an integer between ${minimum} and ${maximum}.`);
}

function record(value: unknown, label: string) {
  if (!isRecord(value)) throw invalidPreset(`${label} must be an object.`);
  return value;
}

function assertOnlyKeys(
  fields: Record<string, unknown>,
  allowed: readonly string[],
  label: string,
) {
  const unexpected = Object.keys(fields).find((key) => !allowed.includes(key));
  if (unexpected !== undefined) throw invalidPreset(`Unexpected ${label} field: ${unexpected}.`);
  return fields;
}
