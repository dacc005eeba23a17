/*
 * Turns a prompt's words, or what was measured in a sound, into everything the band needs to play
 * it. Both ways first settle on a few traits, such as key, groove, timbres and density, and then
 * share one builder that picks patterns, patches and a drum kit. Whatever stays open is drawn from
 * a generator seeded with the input, so the same input gives the same style. The draws come in a
 * fixed order: one more, or two swapped, changes all that follow.
 */
import { clamp } from "../../../shared/clamp";
import {
  GROOVES,
  type Groove,
  type Pattern,
  SLOW_TUNE_RHYTHMS,
  TUNE_RHYTHMS,
} from "../../synthesis/grooves";
import { inventTune, type Mode } from "../../synthesis/harmony";
import { type Random, seededRandom } from "../../synthesis/random";
import {
  DRUM_WORDS,
  impliedEnergy,
  impliedMode,
  namedGroove,
  namedTimbre,
} from "../../synthesis/words";
import type { Listening } from "../listening";
import { type DrumKit, KITS, PATCHES, type Patch, type PatchName } from "./patches";

/**
 * Patterns and tunes are this long, and four steps make a beat.
 */
export const STEPS_PER_BAR = 16;

export interface Key {
  /** A pitch class, 0 for C. */
  tonic: number;
  mode: Mode;
}

/** All that one prompt asks of the band. */
export interface Style extends Key {
  tempoBpm: number;
  groove: Groove;
  patterns: Record<"kick" | "snare" | "hat" | "bass" | "tune", Pattern>;
  /** Its own line, in steps above the chord's root, one for each sixteenth. */
  tune: number[];
  lead: Patch;
  chords: Patch;
  bass: Patch;
  kit: DrumKit;
  /** Scales every filter. */
  brightness: number;
  /** How much reverberation, from 0 to 1. */
  space: number;
}

/**
 * What both kinds of input are reduced to before `buildStyle` fills in the rest.
 */
interface Traits extends Key {
  tempoBpm: number;
  groove: Groove;
  /**
   * The first plays the tune and the second the chords; further ones are ignored.
   */
  timbres: PatchName[];
  /** -1 is sparse, 1 runs in sixteenths. */
  density: number;
  brightness: number;
  space: number;
}

/**
 * Tried on each word before `namedTimbre`, and the first match wins. "Gritty Garage Rock" yields
 * "driven" twice, so tune and chords both get it.
 */
const SYNTHS: [RegExp, PatchName][] = [
  [/chip|8-?bit/, "chip"],
  [/supersaw|trance|complextro/, "supersaw"],
  [/fuzz|garage|gritty|distort/, "driven"],
];
const BEATS = Object.values(GROOVES).filter((groove) => groove !== GROOVES.noDrums);
const LEADS: PatchName[] = ["keys", "plucked", "mallets", "lead", "flute", "bells", "horn"];
/**
 * Sixteen characters each, one for a sixteenth, with twelve strokes.
 */
const RUNS: Pattern[] = ["x.xxx.xxx.xxx.xx", "xxx.xxx.xx.xxx.x", "x.x.xxxxx.x.xxxx"];

/** What the words leave open, their hash decides. */
export function styleOfWords(prompt: string): Style {
  const words = prompt.toLowerCase();
  const random = seededRandom(words);
  const energy = impliedEnergy(words);
  const timbres = words
    .split(/[\s,]+/)
    .flatMap((word) => SYNTHS.find(([name]) => name.test(word))?.[1] ?? namedTimbre(word) ?? []);
  // Catches a name that only the whole prompt reveals, and counts only if no single word gave one.
  const mainTimbre = namedTimbre(words);
  if (timbres.length === 0 && mainTimbre) timbres.push(mainTimbre);

  // `every` is true of an empty list, so without the length check a prompt that names no timbre
  // would lose its beat.
  const floats =
    timbres.length > 0 &&
    timbres.every((name) => ["pad", "strings", "organ", "bells"].includes(name));
  // A named groove wins over everything, then calm or floating prompts go without drums, and only
  // the rest draw a beat.
  const named = namedGroove(words) ?? (floats || energy < 0 ? GROOVES.noDrums : random.pick(BEATS));
  // Words about drums overrule a groove that has none.
  const groove = named === GROOVES.noDrums && DRUM_WORDS.test(words) ? GROOVES.halfTime : named;
  const isWide = /ambient|reverb|cavern|dream|wash|church|cinematic|frozen|shimmer|choir/.test(
    words,
  );
  const isDull = /dark|warm|lo-?fi|dusty|vinyl|soft|smooth|mellow/.test(words);
  const isBusy = /arpeggi|tremolo|pick|rasgueado|polyrhythm|glitch|chip|jig|gamelan|raga/.test(
    words,
  );
  // A tempo in the words is taken as it stands, up to the clamp: "300 bpm" becomes 240. Otherwise,
  // at energy 1, a groove of 120 gives 136.8, varied by up to 7% either way.
  const tempoBpm = Number(
    /\b(\d{2,3}) ?bpm/.exec(words)?.[1] ??
      groove.tempoBpm * (1 + 0.14 * energy) * random.between(0.93, 1.07),
  );

  return buildStyle(random, {
    ...(namedKey(words) ?? { tonic: Math.floor(random.between(0, 12)), mode: impliedMode(words) }),
    tempoBpm: clamp(tempoBpm, 40, 240),
    groove,
    timbres,
    density: isBusy ? 1 : -Number(groove === GROOVES.noDrums || energy < 0),
    brightness: (isDull ? 0.55 : 1) * 1.25 ** energy * random.between(0.85, 1.2),
    space: isWide ? 0.9 : random.between(0.15, 0.4),
  });
}

export function styleOfSound({ key, centroidHz, pulseBpm, fingerprint }: Listening): Style {
  const random = seededRandom(fingerprint);
  const byTempo = BEATS.toSorted(
    (a, b) => Math.abs(a.tempoBpm - (pulseBpm ?? 0)) - Math.abs(b.tempoBpm - (pulseBpm ?? 0)),
  );
  const groove = pulseBpm ? (byTempo[0] as Groove) : GROOVES.noDrums;
  const darkToBright: PatchName[] = pulseBpm
    ? ["keys", "plucked", "lead", "supersaw"]
    : ["pad", "flute", "strings", "organ"];
  // Counted from 250 Hz. A centroid of 1000 Hz is 2 octaves up, which picks the third patch and a
  // brightness of 0.45 * 1.45² ≈ 0.95.
  const octavesUp = Math.log2(centroidHz / 250);
  return buildStyle(random, {
    ...key,
    tempoBpm: pulseBpm ?? groove.tempoBpm,
    groove,
    timbres: darkToBright.slice(clamp(Math.floor(octavesUp), 0, 3)).slice(0, 1),
    density: pulseBpm ? 0 : -1,
    brightness: clamp(0.45 * 1.45 ** octavesUp, 0.4, 1.8),
    space: pulseBpm ? 0.25 : 0.7,
  });
}

function buildStyle(random: Random, { timbres, density, ...traits }: Traits): Style {
  const { groove } = traits;
  const [lead = random.pick(LEADS), second] = timbres;
  const isElectronic =
    ["lead", "chip", "supersaw"].includes(lead) || groove === GROOVES.fourOnTheFloor;
  const playsChords = !["flute", "horn", "bells", "lead"].includes(lead);
  const backing: PatchName = isElectronic || groove === GROOVES.noDrums ? "pad" : "keys";
  const acousticKit = groove === GROOVES.clave || lead === "mallets" ? KITS.hands : KITS.acoustic;
  // Density -1, 0 or 1 becomes index 0, 1 or 2.
  const rhythms = [SLOW_TUNE_RHYTHMS, TUNE_RHYTHMS, RUNS][density + 1] ?? TUNE_RHYTHMS;
  // A lone "flute" leaves the chords to the backing, while a lone "keys" plays both parts.
  const chords: Patch = PATCHES[second ?? (playsChords ? lead : backing)];
  return {
    ...traits,
    patterns: {
      kick: random.pick(groove.kicks),
      snare: groove.snare,
      hat: random.pick(groove.hats),
      bass: random.pick(groove.bassLines),
      tune: random.pick(rhythms),
    },
    tune: inventTune(STEPS_PER_BAR, random),
    lead: { ...PATCHES[lead], attack: Math.min(PATCHES[lead].attack, 0.12) },
    // A short chord would be over before a slow attack has risen.
    chords: { ...chords, attack: Math.min(chords.attack, groove.chordBeats * 0.15) },
    bass: isElectronic ? PATCHES.synthBass : PATCHES.roundBass,
    kit: isElectronic || groove === GROOVES.halfTime ? KITS.machine : acousticKit,
  };
}

/**
 * Expects lower case, and a mode right after the note: "c" alone names no key, and the caller then
 * draws one.
 */
function namedKey(words: string): Key | undefined {
  const [, letter, sign, mode] = /\b([a-g])(#|b| sharp| flat)? (major|minor)\b/.exec(words) ?? [];
  if (!letter) return undefined;
  // A flat goes up 11 semitones instead of down 1, so that the remainder never turns negative: "bb
  // major" is (11 + 11) % 12 = 10.
  const shift = sign === undefined ? 0 : /#|sharp/.test(sign) ? 1 : 11;
  // The position in the string is the pitch class, with dots for the black keys: "f" is at 5.
  return { tonic: ("c.d.ef.g.a.b".indexOf(letter) + shift) % 12, mode: mode as Mode };
}
