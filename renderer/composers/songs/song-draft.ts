import { isOneOf, isRecord } from "../../../shared/guards";
import {
  GENERATION_MODES,
  type GenerationMode,
} from "../../../shared/kinds/generated-audio-recipes";
import {
  FIXED_SONG_MODEL,
  isSongModelId,
  type SongModelId,
} from "../../../shared/kinds/song-models";
import {
  SONG_RECIPE_FIELDS,
  type SongFills,
  type SongPresetDraft,
  type SongRecipeField,
} from "../../../shared/kinds/song-recipes";
import type { LyriaGenerationSettings } from "../../../shared/lyria";

// A song's form speaks in the labels that the user sees; its presets and requests in ids.

export const SURPRISE_LABEL = "Surprise Me";

export const DEFAULT_SIMPLE_SONG_FORM = {
  genre: SURPRISE_LABEL,
  subgenre: SURPRISE_LABEL,
  style: SURPRISE_LABEL,
  mood: SURPRISE_LABEL,
  tempo: SURPRISE_LABEL,
  musicalKey: SURPRISE_LABEL,
  length: "Medium",
};
export type SongLabels = typeof DEFAULT_SIMPLE_SONG_FORM;

export interface ImportedAudioInput {
  audioInputId: string;
  displayName: string;
  durationSeconds: number;
}

export interface SongComposerDraft extends SongLabels, Partial<LyriaGenerationSettings> {
  mode: GenerationMode;
  modelId: SongModelId;
  prompt: string;
  title: string;
  advanced: Partial<Record<SongRecipeField, string>>;
  fills: Partial<SongFills & { title: boolean }>;
  audioInput: (ImportedAudioInput & { strength: number }) | null;
}

export function parseSongComposerDraft(value: unknown) {
  if (!isRecord(value)) return undefined;
  const { modelId = FIXED_SONG_MODEL.id, audioInput = null } = value;
  const texts = ["prompt", "title", ...Object.keys(DEFAULT_SIMPLE_SONG_FORM)];
  const isDraft =
    isOneOf(value.mode, GENERATION_MODES) &&
    isSongModelId(modelId) &&
    hasMembers(value, "string", texts) &&
    hasMembers(value.advanced, "string") &&
    hasMembers(value.fills, "boolean") &&
    (audioInput === null ||
      (hasMembers(audioInput, "string", ["audioInputId", "displayName"]) &&
        hasMembers(audioInput, "number", ["durationSeconds", "strength"])));
  return isDraft ? ({ ...value, modelId, audioInput } as SongComposerDraft) : undefined;
}

export function parseSongPresetDraft(value: unknown) {
  const isDraft =
    isRecord(value) &&
    typeof value.direction === "string" &&
    isSongModelId(value.modelId) &&
    hasMembers(value.advanced, "string", SONG_RECIPE_FIELDS) &&
    hasMembers(value.fills, "boolean");
  return isDraft ? (value as unknown as SongPresetDraft) : undefined;
}

/** Without names, all the members that it has. */
function hasMembers(value: unknown, type: string, names?: readonly string[]) {
  return (
    isRecord(value) && (names ?? Object.keys(value)).every((name) => typeof value[name] === type)
  );
}
