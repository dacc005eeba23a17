import { clamp } from "../../../shared/clamp";

export const MAX_OCTAVE_OFFSET = 4;

/** In order of their semitone above C: the home row is the white keys, the row above the black. */
export const COMPUTER_KEYS = [..."awsedftgyhujkolp;"];

const PITCH_CLASS_NAMES = ["C", "C♯", "D", "D♯", "E", "F", "F♯", "G", "G♯", "A", "A♯", "B"];
const BLACK_KEY_PITCH_CLASSES = [1, 3, 6, 8, 10];

export function jamNoteName(note: number) {
  return `${PITCH_CLASS_NAMES[note % 12]}${Math.floor(note / 12) - 1}`;
}

export function isBlackKey(note: number) {
  return BLACK_KEY_PITCH_CLASSES.includes(note % 12);
}

/** The note of the key A. */
export function computerBaseNote(octaveOffset: number) {
  return 60 + 12 * octaveOffset;
}

export function computerKeyNote(key: string, octaveOffset: number) {
  const semitone = COMPUTER_KEYS.indexOf(key.toLowerCase());
  const note = computerBaseNote(octaveOffset) + semitone;
  return semitone >= 0 && note >= 0 && note <= 127 ? note : null;
}

export function shiftedOctave(octaveOffset: number, step: number) {
  return clamp(octaveOffset + step, -MAX_OCTAVE_OFFSET, MAX_OCTAVE_OFFSET);
}
