import type { PlaybackIntent } from "./generated-audio-recipes";
import { clampSeconds, clampSecondsExact, type ModelParameters } from "./model-parameters";
import { DEFAULT_SAMPLE_SECONDS } from "./sample-models";

export const LOOP_BAR_CHOICES = [1, 2, 4, 8, 16] as const;
const BEATS_PER_BAR = 4;

interface SampleLength {
  seconds: number;
  playbackIntent: PlaybackIntent;
  params: ModelParameters;
}

export function loopSecondsForBars(bars: number, tempoBpm: number) {
  const isValid = Number.isFinite(bars) && Number.isFinite(tempoBpm) && tempoBpm > 0;
  return isValid ? (bars * BEATS_PER_BAR * 60) / tempoBpm : DEFAULT_SAMPLE_SECONDS;
}

/** Of two that are equally near, the shorter. */
export function nearestLoopBars(seconds: number, tempoBpm: number) {
  const distance = (bars: number) => Math.abs(loopSecondsForBars(bars, tempoBpm) - seconds);
  return LOOP_BAR_CHOICES.reduce((best, bars) => (distance(bars) < distance(best) ? bars : best));
}

/** "10.43 s", "7.5 s", "8 s". */
export function formatLoopSeconds(seconds: number) {
  return `${Math.round(seconds * 100) / 100} s`;
}

/** A loop is a number of bars at its tempo, a one-shot a whole number of seconds. */
export function sampleSecondsForIntent({
  tempoBpm,
  ...length
}: SampleLength & { tempoBpm: number }) {
  if (length.playbackIntent !== "loop") return clampSeconds(length.seconds, length.params);
  return loopSecondsAfterTempoChange({ ...length, fromTempoBpm: tempoBpm, toTempoBpm: tempoBpm });
}

/** A loop keeps its bars, a one-shot its seconds. */
export function loopSecondsAfterTempoChange({
  seconds,
  playbackIntent,
  fromTempoBpm,
  toTempoBpm,
  params,
}: SampleLength & { fromTempoBpm: number; toTempoBpm: number }) {
  if (playbackIntent !== "loop") return seconds;
  const bars = nearestLoopBars(seconds, fromTempoBpm);
  return clampSecondsExact(loopSecondsForBars(bars, toTempoBpm), params);
}
