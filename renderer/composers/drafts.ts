import { isIntegerBetween, isOneOf, isRecord } from "../../shared/guards";
import {
  MUSIC_ADVANCED_FIELDS,
  type SamplePresetDraft,
  SOUND_FX_ADVANCED_FIELDS,
  type SoundFxPresetDraft,
  type TonePresetDraft,
} from "../../shared/kinds/generated-audio-presets";
import {
  GENERATION_MODES,
  MAX_TEMPO_BPM,
  MIN_TEMPO_BPM,
  PLAYBACK_INTENTS,
  SAMPLE_GENERATION_TYPES,
} from "../../shared/kinds/generated-audio-recipes";
import { isSampleModelId } from "../../shared/kinds/sample-models";
import { isSoundFxModelId, isSoundFxStyle } from "../../shared/kinds/sound-fx-models";
import {
  isToneGenerationType,
  isToneModelId,
  isToneTypeSupportedByModel,
  toneTypeDefinition,
} from "../../shared/kinds/tone-types";
import { isMusicalKey } from "../../shared/musical-keys";

/** A composer's whole form. The same record travels between pages and is stored as a preset. */
interface ComposerDrafts {
  sample: SamplePresetDraft;
  "sound-fx": SoundFxPresetDraft;
  tone: TonePresetDraft;
}

/** The kinds that have a composer. */
export type ComposedKind = keyof ComposerDrafts;
export type Draft<K extends ComposedKind = ComposedKind> = ComposerDrafts[K];

/** What is not a sound draft of this kind counts as none. */
export function parseComposerDraft<K extends ComposedKind>(kind: K, value: unknown) {
  const isDraft =
    isRecord(value) &&
    typeof value.prompt === "string" &&
    isOneOf(value.mode, GENERATION_MODES) &&
    Number.isFinite(value.durationSeconds) &&
    DRAFT_CHECKS[kind](value);
  return isDraft ? (value as unknown as Draft<K>) : undefined;
}

/**
 * Whether two drafts would make the same preset. The mode doesn't count, and neither do blanks
 * around the prompt, which it loses on its way to a take.
 */
export function presetDraftsEqual(first: Draft, second: Draft) {
  return presetDraftFingerprint(first) === presetDraftFingerprint(second);
}

type Fields = Record<string, unknown>;

const DRAFT_CHECKS: Record<ComposedKind, (value: Fields) => boolean> = {
  sample: (value) =>
    isSampleModelId(value.modelId) &&
    isOneOf(value.type, SAMPLE_GENERATION_TYPES) &&
    Number.isFinite(value.tempoBpm) &&
    isMusicalKey(value.musicalKey) &&
    isOneOf(value.playbackIntent, PLAYBACK_INTENTS) &&
    hasTexts(value.advanced, MUSIC_ADVANCED_FIELDS),

  "sound-fx": (value) =>
    !MUSIC_ONLY_FIELDS.some((field) => field in value) &&
    isSoundFxModelId(value.modelId) &&
    isOneOf(value.playbackIntent, PLAYBACK_INTENTS) &&
    isSoundFxStyle(value.style) &&
    hasTexts(value.advanced, SOUND_FX_ADVANCED_FIELDS) &&
    Object.keys(value.advanced).length === SOUND_FX_ADVANCED_FIELDS.length,

  tone(value) {
    if (!isToneGenerationType(value.type) || !isToneModelId(value.modelId)) return false;
    const type = toneTypeDefinition(value.type);
    const seconds = Number(value.durationSeconds);
    return (
      isToneTypeSupportedByModel(value.type, value.modelId) &&
      seconds >= type.minDurationSeconds &&
      seconds <= type.maxDurationSeconds &&
      isIntegerBetween(value.tempoBpm, MIN_TEMPO_BPM, MAX_TEMPO_BPM) &&
      isMusicalKey(value.musicalKey) &&
      isOneOf(value.openingStyle, type.allowedOpeningStyles) &&
      isOneOf(value.endingStyle, type.allowedEndingStyles) &&
      hasTexts(value.advanced, MUSIC_ADVANCED_FIELDS)
    );
  },
};

const MUSIC_ONLY_FIELDS = [
  "type",
  "tempoBpm",
  "musicalKey",
  "format",
  "genre",
  "subgenre",
  "instruments",
];

function hasTexts(value: unknown, fields: readonly string[]): value is Fields {
  return isRecord(value) && fields.every((field) => typeof value[field] === "string");
}

/** The settings of all kinds. A kind's drafts all lack the same ones. */
const COMPARED_FIELDS = [
  "modelId",
  "type",
  "durationSeconds",
  "tempoBpm",
  "musicalKey",
  "playbackIntent",
  "style",
  "openingStyle",
  "endingStyle",
  "targetDurationSeconds",
];

function presetDraftFingerprint(draft: Draft) {
  const fields: Fields = { ...draft };
  const advanced: Fields = draft.advanced;
  return JSON.stringify([
    draft.prompt.trim(),
    COMPARED_FIELDS.map((field) => fields[field]),
    fields.vocalArrangement ?? "accompanied",
    fields.lyricsMode ?? "instrumental",
    fields.lyricsText ?? "",
    MUSIC_ADVANCED_FIELDS.map((field) => advanced[field]),
  ]);
}
