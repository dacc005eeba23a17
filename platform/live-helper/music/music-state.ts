import { inventTune, noteOfStep } from "../../synthesis/harmony";
import { seededRandom } from "../../synthesis/random";
import type { Listening } from "../listening";
import { STEPS_PER_BAR } from "./style";

const BARS_PER_PHRASE = 8;
export const STEPS_PER_PHRASE = BARS_PER_PHRASE * STEPS_PER_BAR;
export const PROGRESSION_BARS = 4;
export const MOTIF_STEPS = 2 * STEPS_PER_BAR;
/** How far the motif strays from a style's own line, in steps of the scale. */
export const MOTIF_REACH = 7;

/** Where the music stands. Prompts, controls and transport are no part of it. */
export interface MusicState {
  generator: number;
  /** The next sixteenth of the phrase. */
  step: number;
  /** Chord roots as steps of the scale, one a bar. */
  progression: number[];
  motif: number[];
}

export function factoryState(): MusicState {
  const random = seededRandom("factory");
  const answer = inventTune(STEPS_PER_BAR, random).map((step) => step - 2);
  const motif = [...Array<number>(STEPS_PER_BAR).fill(0), ...answer];
  return { generator: random.state(), step: 0, progression: [0, 5, 3, 4], motif };
}

/** The chords and the line follow the pitches that lead the sound, one after the other. */
export function stateOfSound({ key, contour, fingerprint }: Listening): MusicState {
  const scale = [0, 1, 2, 3, 4, 5, 6].map((step) => noteOfStep(key.tonic, key.mode, step) % 12);
  const steps = contour.map((pitchClass) => Math.max(0, scale.indexOf(pitchClass)));
  const spread = (length: number) =>
    Array.from({ length }, (_, index) => steps[Math.floor((index * steps.length) / length)] ?? 0);
  return {
    generator: seededRandom(fingerprint).state(),
    step: 0,
    progression: spread(PROGRESSION_BARS),
    motif: spread(MOTIF_STEPS).map((step) => (step > 3 ? step - 7 : step)),
  };
}
