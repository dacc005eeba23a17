import type { Random } from "./random";

export const SCALES = { major: [0, 2, 4, 5, 7, 9, 11], minor: [0, 2, 3, 5, 7, 8, 10] };
export type Mode = keyof typeof SCALES;

/** The MIDI note of a step of the scale. Step 0 is the tonic, 7 its octave, -1 the note below it. */
export function noteOfStep(tonic: number, mode: Mode, step: number) {
  return tonic + 12 * Math.floor(step / 7) + (SCALES[mode].at(step % 7) ?? 0);
}

/** A singable line: scale steps above the chord's root that start on it and move in small steps. */
export function inventTune(length: number, random: Random): number[] {
  const steps = [0, 1, 2, 4, 5, 7];
  let index = 0;
  return Array.from({ length }, (_, position) => {
    if (position > 0)
      index = Math.min(steps.length - 1, Math.abs(index + random.pick([-2, -1, 1, 1, 2])));
    return steps[index] ?? 0;
  });
}
