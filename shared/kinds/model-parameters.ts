import { clamp } from "../clamp";
import { STABILITY_MODEL_ID, STABILITY_MODEL_LABEL } from "../cloud-generation";
import { LYRIA_CLIP_MODEL_ID, LYRIA_MODELS, LYRIA_SONG_MODEL_ID } from "../lyria";
import { MUSICAL_KEYS } from "../musical-keys";
import {
  MAX_TEMPO_BPM,
  MIN_DURATION_SECONDS,
  MIN_TEMPO_BPM,
  MODEL_MAX_SECONDS,
} from "./generated-audio-recipes";

// What a composer needs to know about a model: its name in the chooser and its fields' bounds.

export interface ModelParameters<Id extends string = string> {
  id: Id;
  label: string;
  shortName: string;
  defaultSeconds: number;
  minSeconds: number;
  maxSeconds: number;
  secondsStep: number;
}

export interface MusicModelParameters<Id extends string = string> extends ModelParameters<Id> {
  defaultTempoBpm: number;
  minTempoBpm: number;
  maxTempoBpm: number;
  tempoStep: number;
}

type SecondsBounds = Pick<ModelParameters, "defaultSeconds" | "minSeconds" | "maxSeconds">;

export const DEFAULT_TEMPO_BPM = 120;

export const MUSICAL_KEY_OPTIONS = MUSICAL_KEYS.map((key) => ({ id: key, label: key }));

export function modelParameters<Id extends keyof typeof MODEL_MAX_SECONDS>(
  id: Id,
  label: string,
  defaultSeconds: number,
): ModelParameters<Id> {
  return {
    id,
    label,
    shortName: label,
    defaultSeconds,
    minSeconds: MIN_DURATION_SECONDS,
    maxSeconds: MODEL_MAX_SECONDS[id],
    secondsStep: 1,
  };
}

export function musicModelParameters<Id extends keyof typeof MUSIC_MODEL_LABELS>(
  id: Id,
  defaultSeconds: number,
): MusicModelParameters<Id> {
  return {
    ...modelParameters(id, MUSIC_MODEL_LABELS[id], defaultSeconds),
    defaultTempoBpm: DEFAULT_TEMPO_BPM,
    minTempoBpm: MIN_TEMPO_BPM,
    maxTempoBpm: MAX_TEMPO_BPM,
    tempoStep: 1,
  };
}

/** Whole seconds. */
export function clampSeconds(seconds: number, bounds: SecondsBounds) {
  return clampSecondsExact(Math.round(seconds), bounds);
}

export function clampSecondsExact(seconds: number, bounds: SecondsBounds) {
  if (!Number.isFinite(seconds)) return bounds.defaultSeconds;
  return clamp(seconds, bounds.minSeconds, bounds.maxSeconds);
}

export function clampTempo(tempoBpm: number, parameters: MusicModelParameters) {
  if (!Number.isFinite(tempoBpm)) return parameters.defaultTempoBpm;
  return clamp(Math.round(tempoBpm), parameters.minTempoBpm, parameters.maxTempoBpm);
}

const MUSIC_MODEL_LABELS = {
  [LYRIA_CLIP_MODEL_ID]: LYRIA_MODELS[0].name,
  [LYRIA_SONG_MODEL_ID]: LYRIA_MODELS[1].name,
  "stable-audio-3-small-music": "Stable Audio 3 Music (S)",
  "stable-audio-3-medium": "Stable Audio 3 Music (M)",
  [STABILITY_MODEL_ID]: STABILITY_MODEL_LABEL,
};
