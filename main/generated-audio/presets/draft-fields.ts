import { fieldChecks } from "../../../shared/fields";
import { MAX_SEED_TEXT_LENGTH } from "../../../shared/kinds/generated-audio-presets";
import {
  GENERATION_MODES,
  MAX_PROMPT_LENGTH,
  MAX_SEED,
  PLAYBACK_INTENTS,
} from "../../../shared/kinds/generated-audio-recipes";
import { codePointLength } from "../../../shared/text";
import { ServiceError } from "../../frame/service-error";
import { isStorableText } from "../../frame/storable-text";

export class GeneratedAudioPresetError extends ServiceError {
  override name = "GeneratedAudioPresetError";
}

export function invalidPreset(message: string) {
  return new GeneratedAudioPresetError(400, message, "invalid_preset");
}

export const draftChecks = fieldChecks((sentence) => invalidPreset(`${sentence}.`));

/** The fields of a draft that has no others than the allowed. A missing one fails its own check. */
export function draftFields(kindLabel: string, value: unknown, allowed: readonly string[]) {
  const label = `${kindLabel} preset draft`;
  return draftChecks.onlyFields(label, draftChecks.requireRecord(label, value), allowed);
}

export function advancedTexts<Field extends string>(
  kindLabel: string,
  value: unknown,
  fields: readonly Field[],
) {
  const label = `${kindLabel} preset advanced setting`;
  const given = draftChecks.onlyFields(
    label,
    draftChecks.requireRecord(`${label}s`, value),
    fields,
  );
  const texts = Object.fromEntries(
    fields.map((field) => {
      const maximum = field === "seed" ? MAX_SEED_TEXT_LENGTH : MAX_PROMPT_LENGTH;
      return [field, draftText(`advanced.${field}`, given[field], maximum)];
    }),
  );
  const seed = texts.seed?.trim();
  if (seed) draftChecks.integerBetween("advanced.seed", Number(seed), 0, MAX_SEED);
  return texts as Record<Field, string>;
}

export function modeValue(value: unknown) {
  return draftChecks.memberOf("mode", value, GENERATION_MODES, "must be simple or advanced");
}

export function playbackIntentValue(value: unknown) {
  return draftChecks.memberOf(
    "playbackIntent",
    value,
    PLAYBACK_INTENTS,
    "must be one-shot or loop",
  );
}

export function draftText(field: string, value: unknown, maximum = MAX_PROMPT_LENGTH) {
  if (typeof value === "string" && codePointLength(value) <= maximum && isStorableText(value))
    return value;
  throw invalidPreset(`${field} must be a string of at most ${maximum} characters.`);
}

/** Out of range and not whole are two refusals. */
export function draftInteger(field: string, value: unknown, min: number, max: number) {
  return draftChecks.integerBetween(
    field,
    draftChecks.numberBetween(field, value, min, max),
    min,
    max,
  );
}
