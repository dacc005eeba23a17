/** What a compiled prompt ("TrackType: Music | Playback: Loop | Prompt: … | BPM: 90") asks for. */
export interface Brief {
  kind: "music" | "effect" | "ringtone" | "alarm";
  isLoop: boolean;
  isSolo: boolean;
  hasPickup: boolean;
  beatSeconds: number;
  /** The MIDI note of a step of the key's scale. Step 0 is the tonic from middle C up. */
  note(step: number): number;
  /** Whether the user's own words match. They are in lower case. */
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
const SCALES = { major: [0, 2, 4, 5, 7, 9, 11], minor: [0, 2, 3, 5, 7, 8, 10] };

export function readBrief(prompt: string): Brief {
  const section = (name: string) =>
    new RegExp(`(?:^|[|,] )${name}: ([^|]*)`).exec(prompt)?.[1]?.trim() ?? "";
  const words = (DESCRIBING_SECTIONS.map(section).join(" ").trim() || prompt).toLowerCase();
  const mentions = (pattern: RegExp) => pattern.test(words);

  const [, letter = "C", sign = "", mode] =
    /^([A-G])([♯♭]?) (\w+)/.exec(section("Musical Key")) ?? [];
  const tonic = 60 + (SEMITONES[letter] ?? 0) + (SEMITONES[sign] ?? 0);
  const isMinor = mode ? mode === "minor" : mentions(/minor|dark|sad|moody|tense|melanchol/);
  const scale = SCALES[isMinor ? "minor" : "major"];
  const tempoBpm = Number.parseInt(section("BPM"), 10) || 110;

  return {
    kind: kindOf(section("TrackType"), section("ToneType")),
    isLoop: section("Playback") === "Loop" || section("Ending").includes("looping"),
    isSolo: section("TrackType") === "Instrument",
    hasPickup: section("Opening").includes("pickup"),
    beatSeconds: 60 / tempoBpm,
    note: (step) => tonic + 12 * Math.floor(step / 7) + (scale.at(step % 7) ?? 0),
    mentions,
  };
}

function kindOf(trackType: string, toneType: string): Brief["kind"] {
  if (trackType === "SFX") return "effect";
  if (toneType === "Alarm") return "alarm";
  return toneType === "Ringtone" ? "ringtone" : "music";
}
