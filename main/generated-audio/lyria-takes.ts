import {
  isLyriaModelId,
  LYRIA_CLIP_MODEL_ID,
  type LyriaGenerationSettings,
} from "../../shared/lyria";

// What is different about a take of a Lyria model, for every kind that can have one.

export const LYRIA_SETTING_NAMES = [
  "targetDurationSeconds",
  "vocalArrangement",
  "lyricsMode",
  "lyricsText",
];

export const LYRIA_CLIP_SECONDS = 30;

/** Lyria takes no seed, and only its clip model has a fixed length. Nothing for other models. */
export function lyriaColumns(modelId: string) {
  if (!isLyriaModelId(modelId)) return {};
  return {
    durationSeconds: modelId === LYRIA_CLIP_MODEL_ID ? LYRIA_CLIP_SECONDS : null,
    seed: null,
  };
}

/** The settings as a row has them: what is stored is not judged again. */
export function lyriaSettingsOf(row: LyriaGenerationSettings): LyriaGenerationSettings {
  const { targetDurationSeconds, vocalArrangement, lyricsMode, lyricsText } = row;
  return { targetDurationSeconds, vocalArrangement, lyricsMode, lyricsText };
}

interface TakeRow {
  modelId: string;
  compiledPrompt: string;
  sourceFrameCount: number | null;
  sourceSampleRateHz: number | null;
  durationSeconds: number | null;
}

/** A Lyria job's own prompt has the lyrics in it, and Lyria chooses the length itself. */
export function lyriaPromptAndLength(row: TakeRow) {
  if (!isLyriaModelId(row.modelId)) return {};
  const { sourceFrameCount: frames, sourceSampleRateHz: rateHz } = row;
  return {
    prompt: row.compiledPrompt,
    seconds: frames && rateHz ? frames / rateHz : row.durationSeconds,
  };
}
