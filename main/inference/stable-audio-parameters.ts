import { randomInt } from "node:crypto";
import { clamp } from "../../shared/clamp";
import { InvalidRequestError } from "../../shared/errors";
import { isIntegerBetween } from "../../shared/guards";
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

export function integerParameter(name: string, value: unknown, minimum: number, maximum: number) {
  if (isIntegerBetween(value, minimum, maximum)) return value;
  throw new InvalidRequestError(`${name} must be an integer between ${minimum} and ${maximum}`);
}

export function finiteParameter(name: string, value: number, bounds?: [number, number]) {
  if (Number.isFinite(value) && (!bounds || clamp(value, ...bounds) === value)) return value;
  const range = bounds ? ` between ${bounds[0]} and ${bounds[1]}` : "";
  throw new InvalidRequestError(`${name} must be a finite number${range}`);
}

/** Takes a number, or the first number in a text such as "45 s". Too much is cut, not refused. */
export function parseSeconds(raw: number | string | undefined, maxSeconds: number, fallback = 30) {
  const seconds = Number(typeof raw === "string" ? /\d+(\.\d+)?/.exec(raw)?.[0] : raw);
  return clamp(Number.isFinite(seconds) ? seconds : fallback, 1, maxSeconds);
}

/** No seed, or -1, draws one. */
export function stableAudioSeed(seed = -1): number {
  return integerParameter("seed", seed, -1, MAX_SEED) === -1 ? randomInt(MAX_SEED + 1) : seed;
}
