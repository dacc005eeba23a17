/*
 * Builds checks for live controls, modes, prompts and MIDI sources, while the caller decides which
 * error a refusal becomes. The caller's function goes into the generic checks and into the ones
 * written out here, so both fail in the same way. Two small factories turn a range or a list of
 * members into a check, and each check takes a field name and an unknown value and returns a typed
 * value or throws.
 */
import { fieldChecks } from "../../../shared/fields";
import { isCanonicalCoreMidiSourceId } from "../../../shared/instruments/core-midi-source-id";
import {
  LIVE_BUFFER_FRAMES,
  LIVE_CONTROL_RANGES,
  LIVE_MODEL_IDS,
  LIVE_MODES,
  VOREL_MIX_MODES,
} from "../../../shared/instruments/live-controls";
import {
  MAX_LIVE_PROMPT_LENGTH,
  normalizeRealtimePromptText,
} from "../../../shared/instruments/live-prompts";
import { CONTROL_OR_FORMAT_CHARACTER } from "../../../shared/text";

export type FieldCheck<Value> = (field: string, value: unknown) => Value;

/** The rules that the live session and the instruments' stores share, each under its own error. */
export function liveFieldChecks(refusal: (sentence: string) => Error) {
  const checks = fieldChecks(refusal);
  const { finiteNumber, integerBetween, memberOf, requireString } = checks;
  const ranges = LIVE_CONTROL_RANGES;

  const amount =
    ({ min, max }: { min: number; max: number }): FieldCheck<number> =>
    (field, value) =>
      finiteNumber(field, value, min, max);
  // The rule completes the sentence "must be ...". Except for modelId it is written by hand, so a
  // new member needs a new rule text as well.
  const choice =
    <const Member>(members: readonly Member[], rule: string): FieldCheck<Member> =>
    (field, value) =>
      memberOf(field, value, members, `must be ${rule}`);

  return {
    ...checks,
    amount,
    choice,
    modelId: choice(LIVE_MODEL_IDS, LIVE_MODEL_IDS.join(" or ")),
    mode: choice(LIVE_MODES, '"jam" or "solo"'),
    mixMode: choice(VOREL_MIX_MODES, '"list" or "surface"'),
    temperature: amount(ranges.temperature),
    // Needs whole numbers, so it cannot come from amount.
    topK: (field: string, value: unknown) =>
      integerBetween(field, value, ranges.topK.min, ranges.topK.max),
    promptStrength: amount(ranges.promptStrength),
    noteStrength: amount(ranges.noteStrength),
    drumStrength: amount(ranges.drumStrength),
    volumeDb: amount(ranges.volumeDb),
    bufferFrames: choice(LIVE_BUFFER_FRAMES, "2048, 4096, or 8192"),

    midiSourceId(field: string, value: unknown) {
      if (value === null || isCanonicalCoreMidiSourceId(value)) return value;
      throw refusal(`${field} must be null or a canonical nonzero CoreMIDI unique ID`);
    },

    promptText(field: string, value: unknown) {
      const text = requireString(field, value);
      // Tests the raw text before it is normalized, so "Jazz\n" is refused and not quietly
      // repaired.
      if (CONTROL_OR_FORMAT_CHARACTER.test(text))
        throw refusal(`${field} must not contain control characters`);
      // Null stands for a length out of bounds. Callers get the normalized text, which can differ
      // from what was sent.
      const prompt = normalizeRealtimePromptText(text);
      if (prompt !== null) return prompt;
      throw refusal(`${field} must contain between 1 and ${MAX_LIVE_PROMPT_LENGTH} characters`);
    },
  };
}
