/** A bar in sixteenths: "x" strikes, "." rests. */
export type Pattern = string;

/** How a family of genres moves. Where there is a list, a piece picks one of it. */
export interface Groove {
  tempoBpm: number;
  /** How late the eighth between two beats comes, as a share of a beat. */
  swing: number;
  kicks: Pattern[];
  snare: Pattern;
  hats: Pattern[];
  bassLines: Pattern[];
  /** The steps above the chord's root that the bass plays, one after the other. */
  bassSteps: number[];
  /** When the chords are struck, and how many beats each lasts. */
  chords: Pattern;
  chordBeats: number;
  /** The steps above the root that make a chord. */
  voicing: number[];
  /** Chord roots as steps of the scale, one a bar. */
  progressions: number[][];
}

const REST = "................";
const TRIAD = [0, 2, 4];
const SEVENTH = [0, 2, 4, 6];

export const GROOVES = {
  backbeat: {
    tempoBpm: 116,
    swing: 0,
    kicks: ["x.....x...x.....", "x......xx.x.....", "x..x....x.....x."],
    snare: "....x.......x...",
    hats: ["x.x.x.x.x.x.x.x.", "x.x.x.xxx.x.x.xx"],
    bassLines: ["x.x.x.x.x.x.x.x.", "x.....x...x...x.", "x..x..x.x..x..x."],
    bassSteps: [0, 0, 0, 0, 4, 0, 0, 7],
    chords: "x..x..x.x.x...x.",
    chordBeats: 0.6,
    voicing: TRIAD,
    progressions: [
      [0, 5, 3, 4],
      [0, 3, 5, 4],
      [0, 4, 5, 3],
      [0, 2, 3, 4],
      [0, 0, 3, 4],
    ],
  },
  fourOnTheFloor: {
    tempoBpm: 124,
    swing: 0,
    kicks: ["x...x...x...x..."],
    snare: "....x.......x...",
    hats: ["..x...x...x...x.", ".xx..xx..xx..xxx"],
    bassLines: ["..x...x...x...x.", "..xx..x...xx..x."],
    bassSteps: [0, 0, 7, 0],
    chords: "x..x..x...x..x..",
    chordBeats: 0.4,
    voicing: SEVENTH,
    progressions: [
      [0, 0, 5, 3],
      [0, 5, 2, 4],
      [0, 3, 0, 5],
    ],
  },
  swing: {
    tempoBpm: 132,
    swing: 1 / 6,
    kicks: ["x..............."],
    snare: "..............x.",
    hats: ["x...x.x.x...x.x."],
    bassLines: ["x...x...x...x..."],
    bassSteps: [0, 2, 4, 5],
    chords: "x.....x.........",
    chordBeats: 1.2,
    voicing: [2, 4, 6, 8],
    progressions: [
      [0, 5, 1, 4],
      [0, 3, 1, 4],
      [2, 5, 1, 4],
    ],
  },
  halfTime: {
    tempoBpm: 84,
    swing: 0.03,
    kicks: ["x......x..x.....", "x.........x..x.."],
    snare: "........x.......",
    hats: ["x.x.x.x.x.xxx.x.", "x.x.xxx.x.x.x.xx"],
    bassLines: ["x......x..x.....", "x.........x..x.."],
    bassSteps: [0, 0, 4],
    chords: "x...............",
    chordBeats: 3.8,
    voicing: SEVENTH,
    progressions: [
      [0, 0, 5, 4],
      [0, 3, 0, 4],
      [0, 5, 3, 3],
    ],
  },
  offbeat: {
    tempoBpm: 76,
    swing: 0.04,
    kicks: ["....x.......x..."],
    snare: "....x.......x...",
    hats: ["x.x.x.x.x.x.x.xx"],
    bassLines: ["x.xx..x...x.x...", "x..x.xx.....x.x."],
    bassSteps: [0, 0, 2, 4, 4, 2],
    chords: "..x...x...x...x.",
    chordBeats: 0.15,
    voicing: [4, 7, 9],
    progressions: [
      [0, 0, 3, 3],
      [0, 3, 0, 4],
      [0, 0, 4, 3],
    ],
  },
  clave: {
    tempoBpm: 104,
    swing: 0,
    kicks: ["x..xx..xx..xx..x"],
    snare: "x..x..x...x.x...",
    hats: ["x.xxx.xxx.xxx.xx"],
    bassLines: ["x..x..x.x..x..x."],
    bassSteps: [0, 4, 7],
    chords: "x.x..x.x.x..x.x.",
    chordBeats: 0.3,
    voicing: SEVENTH,
    progressions: [
      [0, 3, 4, 3],
      [0, 1, 4, 0],
      [0, 5, 1, 4],
    ],
  },
  noDrums: {
    tempoBpm: 66,
    swing: 0,
    kicks: [REST],
    snare: REST,
    hats: [REST],
    bassLines: ["x..............."],
    bassSteps: [0],
    chords: "x...............",
    chordBeats: 4,
    voicing: [0, 4, 8, 9],
    progressions: [
      [0, 0, 3, 3],
      [0, 5, 3, 0],
      [0, 3, 5, 4],
    ],
  },
} satisfies Record<string, Groove>;

export const TUNE_RHYTHMS: Pattern[] = [
  "x..x..x.x...x...",
  "x.x...x.x.x...x.",
  "x...x.x...x.x...",
  "x.xx..x.x..x.x..",
];

export const SLOW_TUNE_RHYTHMS: Pattern[] = [
  "x.......x...x...",
  "x.....x.x.......",
  "x...x.......x...",
];

/** The sixteenths of a bar at which a pattern strikes. */
export function struckSteps(pattern: Pattern): number[] {
  return [...pattern].flatMap((mark, step) => (mark === "x" ? [step] : []));
}

/** When a sixteenth sounds, in beats from the start of its bar. */
export function beatOfStep(step: number, swing = 0) {
  return step / 4 + swing * ([0, 0.5, 1, 0.5][step % 4] ?? 0);
}
