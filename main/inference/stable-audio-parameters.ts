import { randomInt } from "node:crypto";
import { clamp } from "../../shared/clamp";
import { integerBetween } from "../../shared/fields";
import { MAX_SEED, MODEL_MAX_SECONDS } from "../../shared/kinds/generated-audio-recipes";

/** The Stable Audio 3 models that run on this machine. */
export const SA3_MODELS = [
  "stable-audio-3-small-music",
  "stable-audio-3-small-sfx",
  "stable-audio-3-medium",
] as const;

export function maxSecondsForModel(modelId: keyof typeof MODEL_MAX_SECONDS): number {
  return MODEL_MAX_SECONDS[modelId];
}

/** Takes a number, or the first number in a text such as "45 s". Too much is cut, not refused. */
export function parseSeconds(raw: number | string | undefined, maxSeconds: number, fallback = 30) {
  const seconds = Number(typeof raw === "string" ? /\d+(\.\d+)?/.exec(raw)?.[0] : raw);
  return clamp(Number.isFinite(seconds) ? seconds : fallback, 1, maxSeconds);
}

/** No seed, or -1, draws one. */
export function stableAudioSeed(seed = -1): number {
  return integerBetween("seed", seed, -1, MAX_SEED) === -1 ? randomInt(MAX_SEED + 1) : seed;
}
