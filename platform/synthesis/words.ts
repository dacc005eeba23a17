import { GROOVES, type Groove } from "./grooves";
import type { Mode } from "./harmony";

// What words in lower case say about music. In each table the first row that matches holds.

export type Timbre =
  | "bells"
  | "mallets"
  | "keys"
  | "organ"
  | "driven"
  | "plucked"
  | "horn"
  | "flute"
  | "strings"
  | "pad"
  | "lead";

const TIMBRES: [RegExp, Timbre][] = [
  [/(?<!cow)bell|chime|glock|music box|celest/, "bells"],
  [/marimba|kalimba|xylo|mallet|vibraphone|steel ?pan|gamelan/, "mallets"],
  [/piano|keys|rhodes|wurlitzer/, "keys"],
  [/organ\b|accordion|harmonica|melodica|harmonium/, "organ"],
  [
    /(distort|overdriv|fuzz|high-gain|tuned|rhythm electric|lead electric).*guitar|power chord/,
    "driven",
  ],
  [
    /guitar|pluck|harp|banjo|pizzicato|mandolin|clavinet|sitar|koto|kora|\boud\b|guzheng|\blute|ukulele/,
    "plucked",
  ],
  [/brass|sax|trumpet|trombone|horn/, "horn"],
  [/flute|clarinet|oboe|woodwind|whistle|recorder/, "flute"],
  [/string|violin|viola|cello|fiddle|orchestra/, "strings"],
  [/\bpads?\b|choir|drone|texture|atmosph|chords/, "pad"],
  [/synth|lead|arp/, "lead"],
];

const FAMILIES: [RegExp, Groove][] = [
  [/\bhouse|techno|trance|disco|dance(?!hall)|synthwave|\bedm\b|\bclub/, GROOVES.fourOnTheFloor],
  [/latin|bossa|salsa|cumbia|samba|afro|tango|flamenco/, GROOVES.clave],
  [/reggae|\bdub\b|dancehall|rocksteady|\bska\b/, GROOVES.offbeat],
  [
    /hip.?hop|\btrap\b|boom bap|chillhop|dubstep|uk bass|doom|r&b|neo-soul|quiet storm|ballad|lo-?fi/,
    GROOVES.halfTime,
  ],
  [
    /rock|metal|punk|funk|\bpop\b|soul|country|bluegrass|americana|folk|drum (&|and) bass/,
    GROOVES.backbeat,
  ],
  [/jazz|swing|blues|bebop|shuffle/, GROOVES.swing],
  [
    /ambient|drone|new age|classical|baroque|orchestra|cinematic|film|meditat|lullaby|experimental/,
    GROOVES.noDrums,
  ],
  [/electro/, GROOVES.fourOnTheFloor],
];

export const DRUM_WORDS =
  /drum(?! (&|and) bass)|\bbeat|percuss|kick|snare|\bhats?\b|hi-hat|break|cymbal|conga|bongo|timbal|shaker/;
export const BASS_WORDS = /bass(?!oon| drum| clarinet)|808(?! kick| drum)|tuba/;

export function namedTimbre(words: string): Timbre | undefined {
  return firstMatch(TIMBRES, words);
}

export function namedGroove(words: string): Groove | undefined {
  return firstMatch(FAMILIES, words);
}

export function impliedMode(words: string): Mode {
  return /minor|dark|sad|moody|tense|melanchol|brood/.test(words) ? "minor" : "major";
}

/** -1 for calm words, 1 for eager ones, else 0. */
export function impliedEnergy(words: string) {
  if (
    /aggress|energetic|driving|\braw\b|euphori|triumph|\bfast|upbeat|\bhard\b|intense/.test(words)
  )
    return 1;
  return /peace|relax|intimate|melanchol|ethereal|calm|gentle|\bslow|\bsoft|dream/.test(words)
    ? -1
    : 0;
}

function firstMatch<Value>(table: [RegExp, Value][], words: string) {
  return table.find(([pattern]) => pattern.test(words))?.[1];
}
