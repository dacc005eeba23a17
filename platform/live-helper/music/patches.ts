/*
 * Holds the numbers from which voices are sounded: a patch for each named instrument, and drum
 * kits that pair every drum with a note and a patch. Shared starting values are spread first and a
 * patch's own fields follow, so that the later value wins. `buildStyle` picks entries by name and
 * the band hands them on with each strike. Many styles share these objects, so a change for one
 * style belongs in a copy.
 */
import type { Timbre } from "../../synthesis/words";
import type { Wave } from "./wavetables";

/** How one voice sounds. Times are in seconds. */
export interface Patch {
  wave: Wave;
  level: number;
  /** Of a second oscillator beside the first. */
  detuneCents: number;
  /** A sine that bends the phase: its frequency as a ratio, and its depth at the strike, in cycles. */
  bend?: { ratio: number; depth: number; decay: number };
  /** The share of noise, from 0 to 1. */
  noise?: number;
  /** A drum's pitch falls from this multiple of its own. */
  drop?: number;
  vibratoCents?: number;
  /**
   * For leads and chords `buildStyle` may shorten this in a copy: the pad's 0.5 becomes 0.12 when
   * it plays the tune.
   */
  attack: number;
  decay: number;
  /**
   * At 0 the voice dies away even while its note is held.
   */
  sustain: number;
  release: number;
  /** The filter's corner at rest, and how much higher a strike opens it. */
  cutoffHz: number;
  sweep: number;
  highPass?: boolean;
}

/**
 * Has no decay, wave or filter, so the type check demands them of each patch built on it.
 */
const STRUCK = { attack: 0.003, sustain: 0, release: 0.12, detuneCents: 3, level: 1 };
/**
 * Gives no level, so each patch brings its own. The vibrato has to be set to 0 to be rid of it, as
 * the organ does.
 */
const BLOWN = {
  attack: 0.04,
  decay: 0.4,
  sustain: 0.8,
  release: 0.07,
  detuneCents: 2,
  vibratoCents: 9,
};

/**
 * `satisfies` checks that no timbre lacks a patch, yet keeps the exact keys. With a
 * `Record<string, Patch>` annotation instead, `PatchName` would be any string.
 */
export const PATCHES = {
  bells: {
    ...STRUCK,
    wave: "sine",
    bend: { ratio: 3.5, depth: 0.22, decay: 0.5 },
    decay: 0.9,
    release: 0.5,
    cutoffHz: 9000,
    sweep: 0,
  },
  mallets: {
    ...STRUCK,
    wave: "sine",
    bend: { ratio: 4, depth: 0.25, decay: 0.04 },
    decay: 0.3,
    release: 0.2,
    cutoffHz: 6000,
    sweep: 0,
    level: 1.3,
  },
  keys: {
    ...STRUCK,
    wave: "warm",
    bend: { ratio: 1, depth: 0.2, decay: 0.35 },
    decay: 0.8,
    cutoffHz: 2200,
    sweep: 2,
  },
  organ: {
    ...BLOWN,
    wave: "organ",
    attack: 0.012,
    sustain: 0.9,
    detuneCents: 6,
    vibratoCents: 0,
    cutoffHz: 4500,
    sweep: 0,
    level: 0.6,
  },
  driven: {
    ...STRUCK,
    wave: "saw",
    bend: { ratio: 2, depth: 0.14, decay: 2 },
    detuneCents: 11,
    decay: 0.5,
    sustain: 0.45,
    release: 0.05,
    cutoffHz: 2800,
    sweep: 1,
    level: 0.7,
  },
  plucked: { ...STRUCK, wave: "string", decay: 0.42, cutoffHz: 1300, sweep: 5, level: 1.2 },
  horn: { ...BLOWN, wave: "saw", attack: 0.03, cutoffHz: 1300, sweep: 1.2, level: 0.7 },
  flute: { ...BLOWN, wave: "reed", noise: 0.05, cutoffHz: 2400, sweep: 0.5, level: 0.7 },
  strings: {
    ...BLOWN,
    wave: "saw",
    attack: 0.14,
    release: 0.22,
    detuneCents: 8,
    cutoffHz: 2600,
    sweep: 0,
    level: 0.62,
  },
  pad: {
    ...BLOWN,
    wave: "saw",
    attack: 0.5,
    release: 0.55,
    detuneCents: 12,
    vibratoCents: 4,
    cutoffHz: 950,
    sweep: 0,
    level: 0.65,
  },
  lead: {
    ...STRUCK,
    wave: "saw",
    detuneCents: 7,
    decay: 0.25,
    sustain: 0.5,
    release: 0.08,
    cutoffHz: 1900,
    sweep: 3,
    level: 0.75,
  },
  chip: {
    ...STRUCK,
    wave: "square",
    detuneCents: 0,
    decay: 0.15,
    sustain: 0.5,
    release: 0.02,
    cutoffHz: 11_000,
    sweep: 0,
    level: 0.6,
  },
  supersaw: {
    ...STRUCK,
    wave: "saw",
    detuneCents: 22,
    decay: 0.3,
    sustain: 0.55,
    cutoffHz: 5200,
    sweep: 1,
    level: 0.65,
  },
  roundBass: {
    ...STRUCK,
    wave: "warm",
    attack: 0.006,
    detuneCents: 0,
    decay: 0.5,
    sustain: 0.35,
    release: 0.05,
    cutoffHz: 520,
    sweep: 2,
  },
  synthBass: {
    ...STRUCK,
    wave: "saw",
    attack: 0.005,
    decay: 0.25,
    sustain: 0.55,
    release: 0.03,
    cutoffHz: 280,
    sweep: 5,
  },
} satisfies Record<Timbre, Patch> & Record<string, Patch>;

export type PatchName = keyof typeof PATCHES;

/**
 * The order counts: the band looks up the pan by index (0, -0.1, 0.3) and takes its random draws
 * drum by drum.
 */
export const DRUMS = ["kick", "snare", "hat"] as const;
export type DrumKit = Record<(typeof DRUMS)[number], { note: number; patch: Patch }>;

/**
 * Without `as const` the wave would widen to a plain string, and the kits below would fail their
 * type check.
 */
const HIT = {
  ...STRUCK,
  wave: "sine",
  attack: 0.0015,
  detuneCents: 0,
  release: 0.02,
  sweep: 0,
} as const;
/**
 * Noise takes the whole share here and leaves none to the inherited sine. With `highPass`,
 * `cutoffHz` is the lower edge of what is heard.
 */
const METAL = { ...HIT, noise: 1, highPass: true };

/**
 * The band spreads an entry into its strike, so the names `note` and `patch` must match the fields
 * there. It gives every stroke one second, but with no sustain and decays of 0.15 at most, a drum
 * is over much sooner.
 */
export const KITS = {
  acoustic: {
    kick: { note: 33, patch: { ...HIT, drop: 2.6, decay: 0.09, cutoffHz: 1200, level: 1.9 } },
    snare: {
      note: 54,
      patch: { ...HIT, drop: 1.4, noise: 0.7, decay: 0.06, cutoffHz: 6500, level: 1.3 },
    },
    hat: { note: 60, patch: { ...METAL, decay: 0.035, cutoffHz: 7000, level: 0.5 } },
  },
  machine: {
    kick: { note: 31, patch: { ...HIT, drop: 4, decay: 0.15, cutoffHz: 2500, level: 2.1 } },
    snare: { note: 57, patch: { ...METAL, decay: 0.07, cutoffHz: 1100, level: 0.9 } },
    hat: { note: 60, patch: { ...METAL, decay: 0.022, cutoffHz: 9000, level: 0.65 } },
  },
  hands: {
    kick: { note: 40, patch: { ...HIT, drop: 1.5, decay: 0.11, cutoffHz: 900, level: 1.4 } },
    snare: {
      note: 63,
      patch: { ...HIT, drop: 1.25, noise: 0.15, decay: 0.055, cutoffHz: 3500, level: 1 },
    },
    hat: {
      note: 60,
      patch: { ...METAL, attack: 0.012, decay: 0.025, cutoffHz: 5500, level: 0.32 },
    },
  },
} satisfies Record<string, DrumKit>;
