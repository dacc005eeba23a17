// Who plays what, and when. Nothing here makes a sample.
import { clamp } from "../../../shared/clamp";
import { GROOVES, type Pattern, struckSteps } from "../../synthesis/grooves";
import { noteOfStep, SCALES } from "../../synthesis/harmony";
import { type Random, randomFromState } from "../../synthesis/random";
import {
  MOTIF_REACH,
  MOTIF_STEPS,
  type MusicState,
  PROGRESSION_BARS,
  STEPS_PER_PHRASE,
} from "./music-state";
import { DRUMS, PATCHES } from "./patches";
import { type Key, STEPS_PER_BAR, type Style } from "./style";
import type { Strike } from "./voice";

export type Role = "drums" | "bass" | "chords" | "tune";

/** One prompt's place in the band. The weights of all add up to 1. */
export interface Player {
  style: Style;
  weight: number;
}

interface Direction {
  temperature: number;
  topK: number;
  promptStrength: number;
}

type Play<Member> = (role: Role, player: Member, strike: Omit<Strike, "brightness">) => void;

/** A stroke that less than this share of the blend asks for is left out. */
const QUORUM = 0.28;
const STRAY_PATCHES = [PATCHES.keys, PATCHES.mallets, PATCHES.lead, PATCHES.flute, PATCHES.plucked];
/** The steps around the wanted note, nearest first. */
const NEIGHBOURS = [0, 1, -1, 2, -2, 3, -3, 4, -4, 5, -5, 7, -7];

/** However many prompts there are: one clock, one harmony, one bass line and one tune. */
export class Band<Member extends Player> {
  readonly #random: Random;
  readonly #motif: number[];
  readonly #play: Play<Member>;
  #progression: number[];
  #step: number;
  #key: Key | undefined;
  /** The held chord that the band follows. It outlasts the keys until the bar ends. */
  #followed: number[] = [];
  #soloist: Member | undefined;
  /** Whoever joins in the middle of a long chord doesn't wait for the next. */
  readonly #hasStruckChord = new Set<Member>();

  constructor(state: MusicState, play: Play<Member>) {
    this.#random = randomFromState(state.generator);
    this.#step = state.step;
    this.#progression = [...state.progression];
    this.#motif = [...state.motif];
    this.#play = play;
  }

  get step() {
    return this.#step;
  }

  state(): MusicState {
    const generator = this.#random.state();
    return {
      generator,
      step: this.#step,
      progression: [...this.#progression],
      motif: [...this.#motif],
    };
  }

  /** Takes the leading prompt's key at the next step, and not only at the next bar. */
  forgetKey() {
    this.#key = undefined;
  }

  /** Plays the next sixteenth. `onNewChord` is called before the notes of another harmony. */
  playStep(
    players: Member[],
    held: number[],
    direction: Direction,
    stepSeconds: number,
    onNewChord: () => void,
  ) {
    const inBar = this.#step % STEPS_PER_BAR;
    const leader = players.reduce((best, player) => (player.weight > best.weight ? player : best));
    if (inBar === 0 || !this.#key) this.#key = leader.style;
    if (this.#step === 0) this.#progression = this.#nextProgression(leader.style, direction);

    const followed = held.length > 0 || inBar === 0 ? held : this.#followed;
    if (inBar === 0 || String(followed) !== String(this.#followed)) {
      this.#followed = followed;
      this.#hasStruckChord.clear();
      onNewChord();
    }

    const root = this.#progression[Math.floor(this.#step / STEPS_PER_BAR) % PROGRESSION_BARS] ?? 0;
    const moment: Moment<Member> = {
      players,
      leader,
      inBar,
      stepSeconds,
      // How often the band does something that no prompt asked for.
      straying: 0.6 * Math.exp(-1.6 * direction.promptStrength),
      harmony:
        followed.length > 0 ? harmonyOfChord(followed, this.#key) : harmonyOfKey(this.#key, root),
    };
    this.#playDrums(moment, this.#fork());
    this.#playBass(moment);
    this.#playChords(moment, this.#fork());
    this.#chooseSoloist(moment, this.#fork());
    this.#playTune(moment, direction, this.#fork());
    this.#step = (this.#step + 1) % STEPS_PER_PHRASE;
  }

  /** Each part draws from a generator of its own, so that one more chord doesn't change the tune. */
  #fork() {
    return randomFromState(Math.imul(this.#random.noise() * 2 ** 31, 0x9e3779b1));
  }

  #nextProgression({ groove }: Style, { temperature }: Direction) {
    const changes = this.#random.chance(0.2 * temperature);
    return changes ? [...this.#random.pick(groove.progressions)] : this.#progression;
  }

  #playDrums({ players, leader, inBar, straying }: Moment<Member>, random: Random) {
    const isFill = this.#step >= STEPS_PER_PHRASE - 3;
    for (const [index, drum] of DRUMS.entries()) {
      const patternOf = ({ style }: Member) => style.patterns[drum];
      const askers = players.filter((player) => strikes(patternOf(player), inBar));
      const drummer = askers.toSorted((a, b) => b.weight - a.weight)[0] ?? leader;
      const isGhost =
        drum !== "kick" &&
        leader.style.groove !== GROOVES.noDrums &&
        random.chance(isFill ? 0.6 : straying / 3);
      const support = Math.max(weightOf(askers), isGhost ? 0.4 : 0);
      if (support < QUORUM) continue;
      const accent = inBar % 4 === 0 ? 1 : random.between(0.65, 0.9);
      const pan = [0, -0.1, 0.3][index] ?? 0;
      this.#play("drums", drummer, {
        ...drummer.style.kit[drum],
        velocity: support * accent,
        seconds: 1,
        pan,
      });
    }
  }

  #playBass({ players, leader, inBar, stepSeconds, harmony }: Moment<Member>) {
    const support = weightOf(players.filter(({ style }) => strikes(style.patterns.bass, inBar)));
    const { patterns, groove, bass } = leader.style;
    if (support < QUORUM && this.#hasStruckChord.size > 0) return;
    const played = struckSteps(patterns.bass).filter((step) => step < inBar).length;
    const step =
      this.#hasStruckChord.size > 0 ? (groove.bassSteps[played % groove.bassSteps.length] ?? 0) : 0;
    const note = harmony.noteOf(step) + intoOctaveFrom(33, harmony.noteOf(0)) - harmony.noteOf(0);
    const seconds = stepsUntilNext(patterns.bass, inBar) * stepSeconds * 0.85;
    this.#play("bass", leader, {
      patch: bass,
      note,
      velocity: 0.6 + 0.4 * support,
      seconds,
      pan: 0,
    });
  }

  /** Here every prompt is heard: all strike the one chord, each in its own rhythm and voice. */
  #playChords({ players, inBar, stepSeconds, harmony }: Moment<Member>, random: Random) {
    for (const [seat, player] of players.entries()) {
      const { groove, chords: patch } = player.style;
      const isLate = groove.chordBeats > 1 && !this.#hasStruckChord.has(player);
      this.#hasStruckChord.add(player);
      if (!isLate && !strikes(groove.chords, inBar)) continue;

      const chord = harmony
        .chord(groove.voicing)
        .map((note) => intoOctaveFrom(52 + (seat % 3) * 3, note));
      const share =
        player.weight > 0.3 ? chord : chord.filter((_, index) => (index + seat) % 2 === 0);
      const seconds = Math.min(groove.chordBeats * 4, STEPS_PER_BAR - inBar) * stepSeconds;
      for (const [index, note] of share.entries()) {
        this.#play("chords", player, {
          patch,
          note,
          velocity: random.between(0.8, 1) / Math.sqrt(share.length),
          seconds,
          delaySeconds: index * 0.009,
          pan: (index + seat) % 2 ? 0.5 : -0.5,
        });
      }
    }
  }

  #chooseSoloist({ players, inBar }: Moment<Member>, random: Random) {
    if (inBar % 8 !== 0 && this.#soloist && players.includes(this.#soloist)) return;
    this.#soloist = draw(players, ({ weight }) => weight, random);
  }

  #playTune(
    { leader, inBar, stepSeconds, straying, harmony }: Moment<Member>,
    direction: Direction,
    random: Random,
  ) {
    const soloist = this.#soloist ?? leader;
    const { patterns, tune, lead } = soloist.style;
    const takesBreath = this.#step % (4 * STEPS_PER_BAR) > 3.5 * STEPS_PER_BAR;
    if (takesBreath || strikes(patterns.tune, inBar) === random.chance(straying / 2)) return;

    const place = this.#step % MOTIF_STEPS;
    const wanted = (tune[inBar] ?? 0) + (this.#motif[place] ?? 0);
    const step = drawStep(wanted, inBar % 4 === 0, direction, random);
    // What was dared once may stay: this is how a motif grows old with its player.
    if (random.chance(0.3)) {
      const remembered = Math.round(((this.#motif[place] ?? 0) + step - wanted) * 0.7);
      this.#motif[place] = clamp(remembered, -MOTIF_REACH, MOTIF_REACH);
    }
    const note = harmony.noteOf(step) + intoOctaveFrom(60, harmony.noteOf(0)) - harmony.noteOf(0);
    this.#play("tune", soloist, {
      patch: random.chance(straying * 1.5) ? random.pick(STRAY_PATCHES) : lead,
      note: note > 88 ? note - 12 : note,
      velocity: random.between(0.75, 1),
      seconds: stepsUntilNext(patterns.tune, inBar) * stepSeconds * 0.9,
      pan: random.between(-0.25, 0.25),
    });
  }
}

interface Moment<Member> {
  players: Member[];
  leader: Member;
  inBar: number;
  stepSeconds: number;
  straying: number;
  harmony: Harmony;
}

interface Harmony {
  /** The note so many steps of the scale above the chord's root, in no particular octave. */
  noteOf(step: number): number;
  chord(voicing: number[]): number[];
}

function harmonyOfKey({ tonic, mode }: Key, root: number): Harmony {
  const noteOf = (step: number) => noteOfStep(tonic, mode, root + step);
  return { noteOf, chord: (voicing) => voicing.map(noteOf) };
}

/** The lowest note is the root, in the scale that holds most of the others and is nearest the key. */
function harmonyOfChord(held: number[], key: Key): Harmony {
  const [lowest = 0] = held;
  const home = key.tonic + (key.mode === "minor" ? 3 : 0);
  const candidates = SCALES.major.map((interval, root) => {
    const tonic = lowest - interval;
    const fitting = held.filter((note) => SCALES.major.includes((note - tonic) % 12)).length;
    const fifthsFromHome = ((((tonic - home) * 7) % 12) + 12) % 12;
    // On the seventh step stands the one chord that nobody means by a single key.
    const oddness = Math.min(fifthsFromHome, 12 - fifthsFromHome) + (root === 6 ? 7 : 0);
    return { tonic, root, fit: fitting * 20 - oddness };
  });
  const { tonic, root } = candidates.reduce((best, next) => (next.fit > best.fit ? next : best));
  const scale = harmonyOfKey({ tonic, mode: "major" }, root);
  const pitchClasses = [...new Set(held.map((note) => note % 12))].slice(0, 5);
  return pitchClasses.length < 3 ? scale : { ...scale, chord: () => pitchClasses };
}

/** Top K says from how many notes the next is drawn, the temperature how boldly. */
function drawStep(
  wanted: number,
  isOnBeat: boolean,
  { temperature, topK }: Direction,
  random: Random,
) {
  const candidates = NEIGHBOURS.slice(0, 1 + Math.round(1.2 * Math.log2(topK)));
  const isInChord = (step: number) => [0, 2, 4].includes(((step % 7) + 7) % 7);
  const cost = (offset: number) =>
    Math.abs(offset) + (isOnBeat && !isInChord(wanted + offset) ? 1.5 : 0);
  const lowest = Math.min(...candidates.map(cost));
  const boldness = Math.max(0.001, temperature ** 2 / 2);
  return (
    wanted + draw(candidates, (offset) => Math.exp((lowest - cost(offset)) / boldness), random)
  );
}

function draw<Item>(items: Item[], chanceOf: (item: Item) => number, random: Random): Item {
  let rest = random.between(
    0,
    items.reduce((sum, item) => sum + chanceOf(item), 0),
  );
  for (const item of items) {
    rest -= chanceOf(item);
    if (rest < 0) return item;
  }
  return items[0] as Item;
}

function strikes(pattern: Pattern, step: number) {
  return pattern[step] === "x";
}

function stepsUntilNext(pattern: Pattern, step: number) {
  const next = pattern.indexOf("x", step + 1);
  return (next < 0 ? STEPS_PER_BAR : next) - step;
}

function weightOf(players: Player[]) {
  return players.reduce((sum, { weight }) => sum + weight, 0);
}

function intoOctaveFrom(lowest: number, note: number) {
  return lowest + ((((note - lowest) % 12) + 12) % 12);
}
