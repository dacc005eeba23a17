import {
  beatOfStep,
  GROOVES,
  type Pattern,
  SLOW_TUNE_RHYTHMS,
  struckSteps,
  TUNE_RHYTHMS,
} from "../../synthesis/grooves";
import { inventTune } from "../../synthesis/harmony";
import type { Random } from "../../synthesis/random";
import {
  BASS_WORDS,
  DRUM_WORDS,
  impliedEnergy,
  namedTimbre,
  type Timbre,
} from "../../synthesis/words";
import type { Brief } from "./brief";
import type { Clip } from "./clip";
import { bass, drumKit, VOICES } from "./instruments";
import type { Mix } from "./mix";

/** One bar of a section, as a player sees it. */
interface Bar {
  mix: Mix;
  startSeconds: number;
  /** Counted from the start of the section. */
  index: number;
  isLast: boolean;
  /** The chord's root, as a step of the scale. */
  chord: number;
  gain: number;
}

export type Band = ReturnType<typeof castBand>;

/** The timbres that carry a tune better than they accompany one. */
const SINGING: Timbre[] = ["horn", "flute", "lead", "mallets", "bells"];

/** The players of a song. The genre gives them their parts, and the instruments their voices. */
export function castBand(brief: Brief, random: Random) {
  const { note, beatSeconds, mentions, instruments } = brief;
  const groove = brief.groove ?? GROOVES.backbeat;
  const isDrumless = groove === GROOVES.noDrums;
  const energy = impliedEnergy(brief.words);
  const timbres = castTimbres(brief, random);
  const isListed = (words: RegExp) =>
    instruments.length === 0 || instruments.some((name) => words.test(name));
  const times = (pattern: Pattern) =>
    struckSteps(pattern).map((step) => beatOfStep(step, groove.swing) * beatSeconds);

  const repeats = mentions(/delay|\bdub\b|echo/) ? 2 : 0;
  function echoed({ mix, startSeconds }: Bar, at: number, sound: Clip, gain: number, pan: number) {
    for (let repeat = 0; repeat <= repeats; repeat++) {
      const late = startSeconds + at + repeat * 0.75 * beatSeconds;
      mix.add(late, sound, gain * 0.35 ** repeat, repeat === 0 ? pan : 0.8 * (-1) ** repeat);
    }
  }

  const kit = drumKit(random);
  const hasDrums = isListed(DRUM_WORDS) && !isDrumless;
  const kicks = times(random.pick(groove.kicks));
  const hats = times(random.pick(groove.hats));
  const isLight = groove === GROOVES.swing || groove === GROOVES.clave || energy < 0;
  const bassLine = times(random.pick(groove.bassLines));

  /** Two bars that answer each other. In a section's last bar the line comes to rest. */
  function tune(timbre: Timbre, lift: number) {
    const rhythms = isDrumless || energy < 0 ? SLOW_TUNE_RHYTHMS : TUNE_RHYTHMS;
    const motifs = [0, 1].map(() => {
      const rhythm = times(random.pick(rhythms));
      return { rhythm, steps: inventTune(rhythm.length, random) };
    });
    return (bar: Bar) => {
      const { rhythm = [], steps = [] } = motifs[bar.index % 2] ?? {};
      const played = bar.isLast ? rhythm.slice(0, 2) : rhythm;
      for (const [index, at] of played.entries()) {
        const seconds = 0.9 * ((played[index + 1] ?? 4 * beatSeconds) - at);
        const sound = VOICES[timbre](
          note(nearTonic(bar.chord) + (steps[index] ?? 0) + lift),
          seconds,
        );
        echoed(bar, at, sound, 0.3 * bar.gain, 0.15);
      }
    };
  }

  function holdChord({ mix, startSeconds, chord, gain }: Bar, timbre: Timbre, seconds: number) {
    for (const [index, step] of [-7, 0, 2, 4].entries()) {
      mix.add(
        startSeconds,
        VOICES[timbre](note(nearTonic(chord) + step), seconds),
        0.14 * gain,
        0.4 * index - 0.6,
      );
    }
  }

  return {
    progressions: groove.progressions,
    players: {
      drums({ mix, startSeconds: start, isLast, gain }: Bar) {
        if (!hasDrums) return;
        const force = gain * (isLight ? 0.5 : 1);
        for (const at of kicks) mix.add(start + at, kit.kick, 0.9 * force);
        const snares = isLast ? `${groove.snare.slice(0, 12)}x.xx` : groove.snare;
        for (const at of times(snares))
          mix.add(start + at, isLight ? kit.rim : kit.snare, 0.55 * force, -0.1);
        const cymbal = groove === GROOVES.swing ? kit.ride : kit.hat;
        for (const at of hats)
          mix.add(start + at, cymbal, gain * random.between(0.08, 0.16 + 0.04 * energy), 0.3);
      },
      crash({ mix, startSeconds, index, gain }: Bar) {
        if (hasDrums && index === 0) mix.add(startSeconds, kit.crash, 0.16 * gain, -0.4);
      },
      bass({ mix, startSeconds, chord, gain }: Bar) {
        const voice = isListed(BASS_WORDS) ? bass : VOICES[timbres.chords];
        for (const [index, at] of bassLine.entries()) {
          const step = groove.bassSteps[index % groove.bassSteps.length] ?? 0;
          const seconds = 0.85 * ((bassLine[index + 1] ?? 4 * beatSeconds) - at);
          const weight = groove === GROOVES.offbeat ? 0.6 : 0.36;
          mix.add(
            startSeconds + at,
            voice(note(nearTonic(chord) + step) - 24, seconds),
            weight * gain,
          );
        }
      },
      chords(bar: Bar) {
        for (const at of times(groove.chords)) {
          for (const [index, step] of groove.voicing.entries()) {
            const sound = VOICES[timbres.chords](
              note(nearTonic(bar.chord) + step) - 12,
              groove.chordBeats * beatSeconds,
            );
            echoed(bar, at + 0.004 * index, sound, 0.15 * bar.gain, 0.25 * index - 0.6);
          }
        }
      },
      held: (bar: Bar) => holdChord(bar, timbres.held, 4 * beatSeconds),
      verseTune: tune(timbres.tune, 0),
      chorusTune: tune(timbres.tune, 7),
      answer: tune(timbres.answer, 0),
    },

    playLastChord(bar: Bar, seconds: number) {
      holdChord(bar, timbres.chords, seconds);
      holdChord(bar, timbres.held, seconds);
      if (isListed(BASS_WORDS))
        bar.mix.add(bar.startSeconds, bass(note(0) - 24, seconds / 2), 0.3 * bar.gain);
      if (hasDrums) bar.mix.add(bar.startSeconds, kit.crash, 0.15 * bar.gain);
    },
  };
}

function castTimbres({ instruments, words, groove }: Brief, random: Random) {
  const pitched = instruments.filter((name) => !DRUM_WORDS.test(name) && !BASS_WORDS.test(name));
  const listed = [...new Set(pitched.flatMap((name) => namedTimbre(name) ?? []))];
  const usual: Timbre[] = [
    groove === GROOVES.noDrums ? "pad" : "keys",
    namedTimbre(words) ?? random.pick(SINGING),
    "pad",
  ];
  const all = listed.length > 0 ? listed : usual;

  const chords = all.find((timbre) => !SINGING.includes(timbre)) ?? random.pick(all);
  const others = all.filter((timbre) => timbre !== chords);
  const tune = others.find((timbre) => SINGING.includes(timbre)) ?? others[0] ?? chords;
  return {
    chords,
    tune,
    answer: others.find((timbre) => timbre !== tune) ?? chords,
    held: all.find((timbre) => ["pad", "strings", "organ"].includes(timbre)) ?? chords,
  };
}

/** The upper roots are played from below, so that no chord leaps away from the others. */
function nearTonic(root: number) {
  return root > 3 ? root - 7 : root;
}
