import { inventTune } from "../../synthesis/harmony";
import type { Random } from "../../synthesis/random";
import type { Brief } from "./brief";
import { anyInstrument, beeper, type Instrument, namedInstrument } from "./instruments";
import type { Mix } from "./mix";
import { strikes } from "./music";

const RING_RHYTHMS = ["x.x.x.xxx.x.x...", "xx.xx.x.x.x.x...", "x.xxx.x.xx.x.x.."];
const ALARM_RHYTHMS = ["xxxx....xxxx....", "xxx.xxx.xxx.xxx.", "xxxxxx..xxxxxx.."];

/** A tune, then a pause in which to pick up, over and over. */
export function renderRingtone(mix: Mix, brief: Brief, random: Random) {
  const { note, beatSeconds } = brief;
  const voice = namedInstrument(brief) ?? anyInstrument(random);
  const rhythm = strikes(random.pick(RING_RHYTHMS), brief);
  const tune = inventTune(rhythm.length, random);
  const play = (at: number, step: number, gain = 0.5) =>
    mix.add(at, voice(note(step), beatSeconds / 2), gain, random.between(-0.2, 0.2));

  for (let start = playPickup(mix, brief, voice); start < mix.seconds; start += 8 * beatSeconds) {
    for (const [index, at] of rhythm.entries()) play(start + at, 7 + (tune[index] ?? 0));
    for (const step of [0, 4, 7]) play(start + 4 * beatSeconds, step, 0.3);
  }
}

/** Two high notes that never let up, and grow louder every four bars. */
export function renderAlarm(mix: Mix, brief: Brief, random: Random) {
  const { note, beatSeconds } = brief;
  const voice = namedInstrument(brief) ?? beeper;
  const rhythm = strikes(random.pick(ALARM_RHYTHMS), brief);
  const steps = random.pick([
    [11, 14],
    [14, 14],
    [7, 14],
  ]);

  const first = playPickup(mix, brief, voice);
  for (let bar = 0; first + bar * 4 * beatSeconds < mix.seconds; bar++) {
    for (const [index, at] of rhythm.entries()) {
      const sound = voice(note(steps[index % 2] ?? 7), beatSeconds / 6);
      mix.add(first + bar * 4 * beatSeconds + at, sound, 0.45 + 0.15 * (bar % 4));
    }
  }
}

/** Plays the rising run that some tones open with, and answers when the tone itself begins. */
function playPickup(mix: Mix, { hasPickup, note, beatSeconds }: Brief, voice: Instrument) {
  if (!hasPickup) return 0;
  for (const [index, step] of [0, 2, 4, 7].entries()) {
    mix.add((index * beatSeconds) / 2, voice(note(step), beatSeconds / 3), 0.2 + 0.05 * index);
  }
  return 2 * beatSeconds;
}
