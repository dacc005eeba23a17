import type { Groove } from "../../synthesis/grooves";
import { noteOfStep } from "../../synthesis/harmony";
import { impliedMode, namedGroove } from "../../synthesis/words";

/** What a compiled prompt ("TrackType: Music | Playback: Loop | Prompt: … | BPM: 90") asks for. */
export interface Brief {
  kind: "song" | "music" | "hit" | "effect" | "ringtone" | "alarm";
  isLoop: boolean;
  isSolo: boolean;
  hasPickup: boolean;
  beatSeconds: number;
  /** The user's own words, in lower case. */
  words: string;
  /** The listed instruments, in lower case. */
  instruments: string[];
  /** The family of the genre, if one is named. */
  groove: Groove | undefined;
  /** The MIDI note of a step of the key's scale. Step 0 is the tonic from middle C up. */
  note(step: number): number;
  mentions(pattern: RegExp): boolean;
}

const DESCRIBING_SECTIONS = [
  "Prompt",
  "Genre",
  "Subgenre",
  "Style",
  "Instruments",
  "Mood",
  "Effects",
];
const SEMITONES: Record<string, number> = {
  C: 0,
  D: 2,
  E: 4,
  F: 5,
  G: 7,
  A: 9,
  B: 11,
  "♯": 1,
  "♭": -1,
};
const ONE_SOUND = /\bsingle\b|\bhit\b|\bstab\b|\bdrop\b|one[- ]shot|one note/;

export function readBrief(prompt: string): Brief {
  // The direction may imitate a heading, so the last one holds: the recipe follows the direction.
  const section = (name: string) =>
    [...prompt.matchAll(new RegExp(`(?:^|[|,] )${name}: (?=([^|]*))`, "g"))].at(-1)?.[1]?.trim() ??
    "";
  const lowered = (name: string) => section(name).toLowerCase();
  const words = DESCRIBING_SECTIONS.map(lowered).join(" ").trim() || prompt.toLowerCase();
  const mentions = (pattern: RegExp) => pattern.test(words);

  const [, letter = "C", sign = "", namedMode] =
    /^([A-G])([♯♭]?) (major|minor)/.exec(section("Musical Key")) ?? [];
  const tonic = 60 + (SEMITONES[letter] ?? 0) + (SEMITONES[sign] ?? 0);
  const mode = namedMode === "major" || namedMode === "minor" ? namedMode : impliedMode(words);
  const groove =
    namedGroove(lowered("Subgenre")) ?? namedGroove(lowered("Genre")) ?? namedGroove(words);
  const askedBpm = Number.parseInt(section("BPM"), 10);
  const isLoop = section("Playback") === "Loop" || section("Ending").includes("looping");

  function kind(): Brief["kind"] {
    if (prompt.startsWith("TrackType: Music, VocalType: Instrumental")) return "song";
    if (prompt.startsWith("TrackType: SFX")) return "effect";
    if (section("ToneType") === "Alarm") return "alarm";
    if (section("ToneType") === "Ringtone") return "ringtone";
    return !isLoop && mentions(ONE_SOUND) ? "hit" : "music";
  }

  return {
    kind: kind(),
    isLoop,
    isSolo: section("TrackType") === "Instrument",
    hasPickup: section("Opening").includes("pickup"),
    beatSeconds: 60 / (askedBpm >= 20 && askedBpm < 1000 ? askedBpm : (groove?.tempoBpm ?? 110)),
    words,
    instruments: lowered("Instruments").split(", ").filter(Boolean),
    groove,
    note: (step) => noteOfStep(tonic, mode, step),
    mentions,
  };
}
