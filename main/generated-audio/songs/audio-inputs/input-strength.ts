import { InvalidRequestError } from "../../../../shared/errors";
import { numberBetween } from "../../../../shared/fields";
import {
  SONG_AUDIO_INPUT_STRENGTH_MAX,
  SONG_AUDIO_INPUT_STRENGTH_MIN,
} from "../../../../shared/kinds/song-audio-inputs";

type Point = [strength: number, signalFraction: number];

const WEAKEST: Point = [SONG_AUDIO_INPUT_STRENGTH_MIN, 0.02];
const MIDDLE: Point = [0.5, 0.076];
/** At the highest strength, for an input that covers none of the song and one that covers it all. */
const MOST_SIGNAL = { shortInput: 0.2, fullInput: 0.4 };

/**
 * The noise level at which the model starts from the input: the rest is the input's own signal.
 * `renderCoverage` is the input's length as a share of the song's.
 */
export function sigmaMaxForAudioInputStrength(strength: number, renderCoverage: number) {
  audioInputStrength(strength);
  if (!Number.isFinite(renderCoverage) || renderCoverage < 0) {
    throw new InvalidRequestError("renderCoverage must be a non-negative finite number");
  }
  const { shortInput, fullInput } = MOST_SIGNAL;
  const ceiling = shortInput + Math.min(1, renderCoverage) * (fullInput - shortInput);
  const signal =
    strength <= MIDDLE[0]
      ? geometricallyBetween(WEAKEST, MIDDLE, strength)
      : geometricallyBetween(MIDDLE, [SONG_AUDIO_INPUT_STRENGTH_MAX, ceiling], strength);
  return Math.round((1 - signal) * 10_000) / 10_000;
}

export function audioInputStrength(value: unknown) {
  return numberBetween(
    "audioInputStrength",
    value,
    SONG_AUDIO_INPUT_STRENGTH_MIN,
    SONG_AUDIO_INPUT_STRENGTH_MAX,
  );
}

function geometricallyBetween([from, low]: Point, [to, high]: Point, strength: number) {
  return low * (high / low) ** ((strength - from) / (to - from));
}
