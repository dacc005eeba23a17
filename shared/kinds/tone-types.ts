import { STABILITY_MODEL_ID } from "../cloud-generation";
import { isOneOf } from "../guards";

// The one place that says what a tone may be. The checks of the tone tables repeat the types and
// their duration bounds, so a change here goes with a migration.

/** The first one is the default. */
export const TONE_GENERATION_TYPES = ["ringtone", "alarm"] as const;
export type ToneGenerationType = (typeof TONE_GENERATION_TYPES)[number];

export const TONE_OPENING_STYLES = ["immediate", "short-intro"] as const;
export type ToneOpeningStyle = (typeof TONE_OPENING_STYLES)[number];

export const TONE_ENDING_STYLES = ["clean", "loopable"] as const;
export type ToneEndingStyle = (typeof TONE_ENDING_STYLES)[number];

export const TONE_MODEL_IDS = [
  "stable-audio-3-small-music",
  "stable-audio-3-medium",
  STABILITY_MODEL_ID,
] as const;
export type ToneModelId = (typeof TONE_MODEL_IDS)[number];

/** AI clients are handed these records whole: the field names and their order are public. */
interface ToneTypeDefinition {
  id: ToneGenerationType;
  label: string;
  pluralLabel: string;
  description: string;
  /** Becomes the "Purpose" of the compiled prompt. */
  promptInstruction: string;
  compatibleModelIds: readonly ToneModelId[];
  modelPreference: readonly ToneModelId[];
  defaultDurationSeconds: number;
  minDurationSeconds: number;
  maxDurationSeconds: number;
  defaultOpeningStyle: ToneOpeningStyle;
  allowedOpeningStyles: readonly ToneOpeningStyle[];
  defaultEndingStyle: ToneEndingStyle;
  allowedEndingStyles: readonly ToneEndingStyle[];
  defaultExportFormat: "m4r";
}

const MODEL_PREFERENCE = [
  "stable-audio-3-medium",
  "stable-audio-3-small-music",
  STABILITY_MODEL_ID,
] as const;

export const TONE_TYPE_DEFINITIONS: Readonly<Record<ToneGenerationType, ToneTypeDefinition>> = {
  ringtone: {
    id: "ringtone",
    label: "Ringtone",
    pluralLabel: "Ringtones",
    description: "A short musical tone designed to be recognizable from its opening moment.",
    promptInstruction:
      "Create a concise musical cue that reads clearly as a personal incoming-call ringtone.",
    compatibleModelIds: TONE_MODEL_IDS,
    modelPreference: MODEL_PREFERENCE,
    defaultDurationSeconds: 20,
    minDurationSeconds: 1,
    maxDurationSeconds: 30,
    defaultOpeningStyle: "immediate",
    allowedOpeningStyles: TONE_OPENING_STYLES,
    defaultEndingStyle: "clean",
    allowedEndingStyles: TONE_ENDING_STYLES,
    defaultExportFormat: "m4r",
  },
  alarm: {
    id: "alarm",
    label: "Alarm",
    pluralLabel: "Alarms",
    description: "A persistent musical alert designed to attract attention and repeat cleanly.",
    promptInstruction:
      "Create a persistent attention-building musical alarm that remains effective when repeated.",
    compatibleModelIds: TONE_MODEL_IDS,
    modelPreference: MODEL_PREFERENCE,
    defaultDurationSeconds: 30,
    minDurationSeconds: 5,
    maxDurationSeconds: 30,
    defaultOpeningStyle: "short-intro",
    allowedOpeningStyles: TONE_OPENING_STYLES,
    defaultEndingStyle: "loopable",
    allowedEndingStyles: TONE_ENDING_STYLES,
    defaultExportFormat: "m4r",
  },
};

export const TONE_TYPE_OPTIONS = TONE_GENERATION_TYPES.map((id) => ({
  id,
  label: TONE_TYPE_DEFINITIONS[id].label,
}));

export function isToneGenerationType(value: unknown): value is ToneGenerationType {
  return isOneOf(value, TONE_GENERATION_TYPES);
}

export function isToneModelId(value: unknown): value is ToneModelId {
  return isOneOf(value, TONE_MODEL_IDS);
}

export function toneTypeDefinition(type: ToneGenerationType) {
  return TONE_TYPE_DEFINITIONS[type];
}

export function isToneTypeSupportedByModel(type: ToneGenerationType, modelId: string) {
  return isOneOf(modelId, toneTypeDefinition(type).compatibleModelIds);
}

/** The best of the usable models for a type, or null when none of them can make it. */
export function routeToneModelForType(type: ToneGenerationType, installedIds: readonly string[]) {
  return toneTypeDefinition(type).modelPreference.find((id) => installedIds.includes(id)) ?? null;
}

/** Keeps the selected type valid when the user changes the model. */
export function compatibleToneTypeForModel(modelId: string, current: ToneGenerationType) {
  const candidates = [current, ...TONE_GENERATION_TYPES];
  return (
    candidates.find((type) => isToneTypeSupportedByModel(type, modelId)) ?? TONE_GENERATION_TYPES[0]
  );
}
