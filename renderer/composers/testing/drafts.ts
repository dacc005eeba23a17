import {
  MUSIC_ADVANCED_FIELDS,
  SOUND_FX_ADVANCED_FIELDS,
} from "../../../shared/kinds/generated-audio-presets";
import type { VariationView } from "../../api/generated-audio-views";
import type { Draft, PromptedKind } from "../drafts";
import { emptyAdvanced } from "../kinds/advanced-fields";

export const MEDIUM = "stable-audio-3-medium";

const COMMON = {
  prompt: "warm keys",
  mode: "simple",
  modelId: MEDIUM,
  durationSeconds: 8,
} as const;
const MUSIC = {
  ...COMMON,
  tempoBpm: 120,
  musicalKey: "D minor",
  advanced: emptyAdvanced(MUSIC_ADVANCED_FIELDS),
} as const;

export const DRAFTS: { [K in PromptedKind]: Draft<K> } = {
  sample: { ...MUSIC, type: "music", playbackIntent: "loop" },
  "sound-fx": {
    ...COMMON,
    playbackIntent: "one-shot",
    style: "cinematic",
    advanced: emptyAdvanced(SOUND_FX_ADVANCED_FIELDS),
  },
  tone: { ...MUSIC, type: "ringtone", openingStyle: "immediate", endingStyle: "clean" },
};

/** The finished take that the host makes of `DRAFTS.sample`: with a format and a seed of its own. */
export function sampleTake(change: Partial<VariationView<"sample">> = {}) {
  const { prompt, advanced: _advanced, ...settings } = DRAFTS.sample;
  return {
    id: "take-1",
    ordinal: 1,
    generationJobId: "job-1",
    status: "completed",
    progress: 1,
    preparationStatus: null,
    modelId: MEDIUM,
    prompt,
    originalPrompt: prompt,
    seed: null,
    resolvedSeed: 4711,
    seconds: settings.durationSeconds,
    tempoBpm: settings.tempoBpm,
    createdAt: "2026-01-02T03:04:05Z",
    sampleRecipe: { ...settings, format: "Band", genre: null, instruments: [], seed: 4711 },
    ...change,
  } as VariationView<"sample">;
}
