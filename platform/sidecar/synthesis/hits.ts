import type { Random } from "../../synthesis/random";
import { decay, glide, hzOfNote, sine } from "../../synthesis/signal";
import { BASS_WORDS, DRUM_WORDS } from "../../synthesis/words";
import type { Brief } from "./brief";
import { clip } from "./clip";
import { anyInstrument, bass, drumKit, namedInstrument } from "./instruments";
import type { Mix } from "./mix";

/** One sound, struck once: a drum, a bass drop, a chord or a note. */
export function renderHit(mix: Mix, brief: Brief, random: Random) {
  const { mentions, note } = brief;
  const isShort = mentions(/muted|stab|short|staccato|tight|cutoff/);
  const seconds = Math.min(mix.seconds, isShort ? 0.22 : 1.6);

  if (mentions(BASS_WORDS)) {
    const low = note(0) - 24;
    const isDrop = mentions(/drop|\bsub\b|808/);
    mix.add(0, isDrop ? bassDrop(hzOfNote(low), mix.seconds) : bass(low, seconds));
  } else if (mentions(DRUM_WORDS)) {
    const { kick, snare, hat, crash } = drumKit(random);
    if (mentions(/cymbal|crash/)) mix.add(0, crash);
    else if (mentions(/hat|shaker/)) mix.add(0, hat);
    else mix.add(0, mentions(/snare|clap/) ? snare : kick);
  } else if (mentions(/harmonic\b/)) {
    for (const pan of [-0.6, 0.6])
      mix.add(0, harmonic(hzOfNote(note(14)) * (1 + 0.002 * pan)), 1, pan);
  } else {
    const voice = namedInstrument(brief) ?? anyInstrument(random);
    const steps = mentions(/chord|stab/) ? [-7, -3, 0, 2] : [0];
    for (const [index, step] of steps.entries()) mix.add(0.006 * index, voice(note(step), seconds));
  }
}

function bassDrop(hz: number, seconds: number) {
  return clip(seconds, (time) =>
    Math.tanh(1.6 * sine(glide(time, 2 * hz, hz / 2, 0.35)) * decay(time, seconds / 4)),
  );
}

function harmonic(hz: number) {
  return clip(
    4,
    (time) => sine(hz * time) * decay(time, 0.7) + 0.3 * sine(2 * hz * time) * decay(time, 0.2),
  );
}
