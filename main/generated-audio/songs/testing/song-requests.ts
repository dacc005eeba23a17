import type { AdvancedSongInput, SimpleSongInput } from "../../../../shared/kinds/song-recipes";

/** Classic Rock, with everything else left open. */
export function simpleSong(change?: Partial<SimpleSongInput>): SimpleSongInput {
  return {
    mode: "simple",
    prompt: "",
    genreId: "rock",
    subgenreId: "classic-rock",
    styleId: "surprise",
    moodId: "surprise",
    tempo: "surprise",
    musicalKey: "surprise",
    length: "medium",
    ...change,
  };
}

/** Its direction is long enough to need no rewriting. */
export function advancedSong(change?: Partial<AdvancedSongInput>): AdvancedSongInput {
  return { mode: "advanced", prompt: FULL_DIRECTION, ...change };
}

export const FULL_DIRECTION = "one two three four five six seven eight nine ten eleven twelve";

/** What a language model that does as it is told answers to `simpleSong()`. */
export const CLASSIC_ROCK_REPLY = {
  direction: "Riffs that trade places with the organ",
  subgenreId: "classic-rock",
  styleId: "1960s",
  moodId: "driving",
  tempo: "slow",
  instruments: ["clavinet", "kazoo"],
  production: "live band",
  recordingMedium: "vinyl",
  effects: ["tape delay", "tape delay", "fuzz", "guitar chorus", "spring reverb"],
};
