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
import type { SongPresetDraft } from "../../shared/kinds/song-recipes";
import { isSoundFxModelId, isSoundFxStyle } from "../../shared/kinds/sound-fx-models";
import {
  isToneGenerationType,
  isToneModelId,
  isToneTypeSupportedByModel,
  toneTypeDefinition,
} from "../../shared/kinds/tone-types";
import { isMusicalKey } from "../../shared/musical-keys";
import { isDeepEqual } from "../api/structural-reuse";
import { lyriaSettingsOf } from "./lyria-settings";
import {
  parseSongComposerDraft,
  parseSongPresetDraft,
  type SongComposerDraft,
} from "./songs/song-draft";

/** The kinds whose composer is a prompt and a recipe, and whose form is stored as it is. */
interface PromptedDrafts {
  sample: SamplePresetDraft;
  "sound-fx": SoundFxPresetDraft;
  tone: TonePresetDraft;
}

interface ComposerDrafts extends PromptedDrafts {
  song: SongComposerDraft;
}

interface PresetDrafts extends PromptedDrafts {
  song: SongPresetDraft;
}

export type PromptedKind = keyof PromptedDrafts;
export type ComposedKind = keyof ComposerDrafts;
/** A composer's whole form, as it travels between pages. */
export type Draft<K extends ComposedKind = PromptedKind> = ComposerDrafts[K];
export type PresetDraft<K extends ComposedKind = ComposedKind> = PresetDrafts[K];
/** For these kinds the two are one record, which the compiler can't see of an unknown kind. */
export type PromptedDraft<K extends PromptedKind> = Draft<K> & PresetDraft<K>;

/** What is not a sound draft of this kind counts as none. */
export function parseComposerDraft<K extends ComposedKind>(kind: K, value: unknown) {
  const draft = kind === "song" ? parseSongComposerDraft(value) : parsePromptedDraft(kind, value);
  return draft as Draft<K> | undefined;
}

export function parsePresetDraft<K extends ComposedKind>(kind: K, value: unknown) {
  const draft = kind === "song" ? parseSongPresetDraft(value) : parsePromptedDraft(kind, value);
  return draft as PresetDraft<K> | undefined;
}

/**
 * Whether two drafts would make the same preset. The mode doesn't count, and neither do blanks
 * around the prompt, which it loses on its way to a take.
 */
export function presetDraftsEqual(first: PresetDraft, second: PresetDraft) {
  return isDeepEqual(comparable(first), comparable(second));
}

function comparable({ mode: _mode, ...draft }: PresetDraft) {
  const { prompt, direction = prompt, ...settings }: Fields = draft;
  return { ...settings, ...lyriaSettingsOf(settings), words: `${direction}`.trim() };
}

type Fields = Record<string, unknown>;

function parsePromptedDraft(kind: PromptedKind, value: unknown): unknown {
  const isDraft =
    isRecord(value) &&
    typeof value.prompt === "string" &&
    isOneOf(value.mode, GENERATION_MODES) &&
    Number.isFinite(value.durationSeconds) &&
    DRAFT_CHECKS[kind](value);
  return isDraft ? value : undefined;
}

const DRAFT_CHECKS: Record<PromptedKind, (value: Fields) => boolean> = {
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
