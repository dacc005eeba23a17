import type { Brief } from "./brief";
import type { Random } from "./random";
import { type Clip, clip, decay, filter, glide, saw, sine, swell } from "./signal";

/** Plays a MIDI note for so many seconds. */
export type Instrument = (note: number, seconds: number) => Clip;

export const pad = instrument((hz, seconds) => {
  const lowPass = filter("low");
  const length = seconds + 0.6;
  return clip(length, (time) => {
    const choir = saw(hz * time) + saw(hz * 1.004 * time) + saw(hz * 0.996 * time);
    return lowPass(choir / 3, 900 + 300 * sine(time / 4)) * swell(time, length, 0.4, 0.8);
  });
});

export const bass = instrument((hz, seconds) => {
  const lowPass = filter("low", 0.7);
  return clip(seconds, (time) => {
    const growl = lowPass(saw(hz * time), 180 + 900 * decay(time, 0.08));
    return (0.7 * sine(hz * time) + 0.5 * growl) * swell(time, seconds, 0.004, 0.04);
  });
});

export const bells = instrument((hz) =>
  clip(
    1.8,
    (time) =>
      sine(hz * time + 0.22 * decay(time, 0.35) * sine(hz * 3.5 * time)) * decay(time, 0.38),
  ),
);

export const keys = instrument((hz, seconds) => {
  const length = seconds + 0.25;
  return clip(length, (time) => {
    const tine = sine(hz * time + 0.2 * decay(time, 0.25) * sine(hz * time));
    return tine * decay(time, 0.9) * swell(time, length, 0.003, 0.25);
  });
});

const mallets = instrument((hz) =>
  clip(
    0.8,
    (time) => sine(hz * time) * decay(time, 0.16) + 0.4 * sine(4 * hz * time) * decay(time, 0.03),
  ),
);

const plucked = instrument((hz) => {
  const lowPass = filter("low");
  return clip(
    1.4,
    (time) => lowPass(saw(hz * time), hz * (1.5 + 9 * decay(time, 0.07))) * decay(time, 0.3),
  );
});

const lead = instrument((hz, seconds) => {
  const lowPass = filter("low", 0.6);
  return clip(seconds, (time) => {
    const cycles = hz * time + 0.15 * Math.min(1, time * 2) * sine(5.5 * time);
    return 0.6 * lowPass(saw(cycles), 2400) * swell(time, seconds, 0.02, 0.06);
  });
});

export const beeper = instrument((hz, seconds) =>
  clip(
    seconds,
    (time) => (sine(hz * time) + sine(3 * hz * time) / 4) * swell(time, seconds, 0.004, 0.02),
  ),
);

const MELODY_INSTRUMENTS: [RegExp, Instrument][] = [
  [/bell|chime|glock|music box|celest/, bells],
  [/marimba|kalimba|xylo|mallet|vibraphone/, mallets],
  [/piano|keys|rhodes|organ/, keys],
  [/guitar|pluck|harp|banjo|pizzicato/, plucked],
  [/synth|lead|brass|sax|trumpet|violin|flute|arp/, lead],
];

/** The instrument that the words name for the tune, if they name one. */
export function namedInstrument({ mentions }: Brief): Instrument | undefined {
  return MELODY_INSTRUMENTS.find(([pattern]) => mentions(pattern))?.[1];
}

export function anyInstrument(random: Random): Instrument {
  return random.pick([bells, mallets, keys, plucked]);
}

export function drumKit({ noise }: Random) {
  const [rattle, sizzle] = [filter("band"), filter("high")];
  return {
    kick: clip(0.45, (time) => sine(glide(time, 160, 48, 0.03)) * decay(time, 0.1)),
    snare: clip(
      0.35,
      (time) =>
        rattle(noise(), 3200) * decay(time, 0.06) + 0.5 * sine(190 * time) * decay(time, 0.04),
    ),
    hat: clip(0.12, (time) => sizzle(noise(), 5000) * decay(time, 0.018)),
  };
}

/** A piece repeats few notes many times, so each is rendered once. */
function instrument(render: (hz: number, seconds: number) => Clip): Instrument {
  const rendered = new Map<string, Clip>();
  return (note, seconds) => {
    const key = `${note} ${seconds}`;
    const sound = rendered.get(key) ?? render(440 * 2 ** ((note - 69) / 12), seconds);
    if (rendered.size > 200) rendered.clear();
    rendered.set(key, sound);
    return sound;
  };
}
