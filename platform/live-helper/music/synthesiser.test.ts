/*
 * Checks the music on two levels. `score` runs a band alone and collects the notes it asks for,
 * which suits questions of harmony, chance and saved state. `perform` renders samples, in which
 * the tests look for silence, loudness, pitch and clicks. The last test reads styles straight from
 * words.
 */
import { expect, it } from "vitest";
import { loudestNote, peakOf, perform, SIX_PROMPTS } from "../testing/performances";
import { Band } from "./band";
import { factoryState, type MusicState } from "./music-state";
import { styleOfWords } from "./style";

const PADS = "Dreamy Ambient Pads";
const CLUB = "Synthpop Groove Club Mix";

/** What the band plays in so many sixteenths, and where it stands afterwards. */
function score(
  steps: number,
  { state = factoryState(), held = [] as number[], ...direction } = {} as Partial<{
    state: MusicState;
    held: number[];
    temperature: number;
    topK: number;
  }>,
) {
  // The keys must match the band's roles, or the notes of a role would be dropped silently.
  const notes: Record<string, number[]> = { drums: [], bass: [], chords: [], tune: [] };
  const band = new Band(state, (role, _player, { note }) => void notes[role]?.push(note));
  const players = [{ style: styleOfWords(CLUB), weight: 1 }];
  for (let step = 0; step < steps; step++) {
    band.playStep(
      players,
      held,
      { temperature: 1.1, topK: 50, promptStrength: 5, ...direction },
      0.1,
      () => {},
    );
  }
  // The state is a copy, so another band can start from it without touching this one.
  return { ...(notes as Record<"bass" | "chords" | "tune", number[]>), state: band.state() };
}

it.each([PADS, "Jazz Piano Trio", "Delicate Vintage Music Box", "Gritty Garage Rock"])(
  "sounds a held note of %s at once and at its pitch, and in solo nothing else",
  (prompt) => {
    const { play, performance } = perform([prompt], { isSolo: true });
    expect(peakOf(play(0.37))).toBe(0);
    performance.heldNotes = [57];
    expect(peakOf(play(0.01))).toBeGreaterThan(0.01);
    expect(loudestNote(play(0.2))).toBe(57);
    performance.heldNotes = [];
    // Leaves the release and the reverberation time to fade until the whole-numbered samples are
    // exactly 0.
    play(8);
    expect(peakOf(play(0.5))).toBe(0);
  },
);

it("strikes a held chord again only with Auto-Strum", () => {
  const peakLater = (autoStrumEnabled: boolean) => {
    const { play } = perform(["Marimba"], {
      isSolo: true,
      heldNotes: [60, 64],
      controls: { autoStrumEnabled },
    });
    // By now the first strike has faded, so a loud fourth second must come from a new one.
    play(3);
    return peakOf(play(1));
  };
  expect(peakLater(true)).toBeGreaterThan(2.5 * peakLater(false));
});

// 64 steps are four bars, a full round of the progression, which the held chord has to override.
// Its lowest note is the root, 54 % 12 = 6, and the bass stays on it.
it("has the band follow a held chord", () => {
  const { bass, chords } = score(64, { held: [54, 58, 61] });
  expect(new Set(bass.map((note) => note % 12))).toEqual(new Set([6]));
  expect(new Set(chords.map((note) => note % 12))).toEqual(new Set([6, 10, 1]));
});

it("draws other notes the bolder it is, unless top K leaves no choice", () => {
  // Starts at step 16 because the progression may change at step 0, with a chance that grows with
  // temperature. From here only the choice of notes can differ. Top K 1024 admits all 13
  // neighbours, 1 just the wanted note itself.
  const tune = (temperature: number, topK: number) =>
    score(16, { temperature, topK, state: { ...factoryState(), step: 16 } }).tune;
  expect(tune(3, 1024)).not.toEqual(tune(0, 1024));
  expect(tune(3, 1)).toEqual(tune(0, 1));
});

// Step 37 lies five sixteenths into the third bar, and 237 steps run past the end of the phrase.
// Only the tune is compared: a new band has struck no chord yet, so its bass and chords may come
// in early.
it("goes on with the same tune from a state that was taken in the middle of a bar", () => {
  const first = score(37);
  expect([...first.tune, ...score(200, { state: first.state }).tune]).toEqual(score(237).tune);
});

it("gives the same samples from a pause for the same state, whatever was played before", () => {
  const { state } = score(21);
  const fresh = perform([CLUB, PADS], {}, state);

  const used = perform(["Chiptune"], { heldNotes: [70], controls: { volumeDb: -20 } });
  used.play(1);
  // The pause lets the old notes fade before the state is replaced, so that none of them can leak
  // into the comparison.
  used.performance.isPlaying = false;
  used.play(0.02);
  expect(peakOf(used.play(0.1))).toBe(0);
  used.synthesiser.restore(state);
  Object.assign(used.performance, fresh.performance);
  // Adds up to the same 2 seconds, so the size of the blocks must not matter either.
  const inOddBlocks = [0.001, 0.499, 1.5].flatMap((seconds) => [...used.play(seconds)]);
  expect(Int16Array.from(inOddBlocks)).toEqual(fresh.play(2));
});

// Holds all 128 notes to drive the limiter past its knee of 0.7, while its ceiling of 0.95 keeps
// the peak below 0.96. Were the volume applied before the limiter, less gain reduction would make
// up for part of the 12 dB.
it("applies the volume exactly, after a limiter that nothing gets past", () => {
  const heldNotes = Array.from({ length: 128 }, (_, note) => note);
  const peakAt = (volumeDb: number) =>
    peakOf(
      perform(SIX_PROMPTS, { heldNotes, controls: { volumeDb, cfgNotes: 5, cfgDrums: 5 } }).play(1),
    );
  expect(peakAt(0)).toBeGreaterThan(0.7);
  expect(peakAt(0)).toBeLessThan(0.96);
  expect(20 * Math.log10(peakAt(-12) / peakAt(0))).toBeCloseTo(-12, 2);
});

it.each([{ muted: true }, { midiGateEnabled: true }])(
  "falls silent with %o, without a click",
  (change) => {
    const largestStep = (samples: Int16Array) =>
      samples.reduce(
        (largest, sample, frame) =>
          Math.max(largest, Math.abs(sample - (samples[frame - 1] ?? sample))),
        0,
      );
    const { play, performance } = perform([PADS]);
    const before = play(2);
    Object.assign(performance.controls, change);
    // The last sample from before the change goes in front, so that the seam itself is measured
    // too.
    const across = Int16Array.from([...before.slice(-1), ...play(0.2)]);
    expect(largestStep(across)).toBeLessThanOrEqual(largestStep(before));
    expect(peakOf(play(0.5))).toBe(0);
  },
);

it("takes tempo, key and groove from the words", () => {
  // "f" is 5 and the sharp adds 1, hence tonic 6.
  expect(styleOfWords("Techno in F# minor, 140 BPM")).toMatchObject({
    tempoBpm: 140,
    tonic: 6,
    mode: "minor",
    patterns: { kick: "x...x...x...x..." },
  });
  expect(styleOfWords(PADS).patterns.kick).not.toContain("x");
  // Case is dropped before the words seed the generator.
  expect(styleOfWords("zork")).toEqual(styleOfWords("Zork"));
  expect(styleOfWords("zork")).not.toEqual(styleOfWords("blim"));
});
