import type { Random } from "../../synthesis/random";
import { decay, glide, hzOfNote, saw, sine, swell } from "../../synthesis/signal";
import { namedTimbre, type Timbre } from "../../synthesis/words";
import type { Brief } from "./brief";
import { type Clip, clip, filter } from "./clip";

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

const bells = instrument((hz) =>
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

const plucked = instrument((hz, seconds) => {
  const lowPass = filter("low");
  const length = Math.min(1.4, seconds + 0.3);
  return clip(length, (time) => {
    const string = lowPass(saw(hz * time), hz * (1.5 + 9 * decay(time, 0.07)));
    return string * decay(time, 0.3) * swell(time, length, 0.001, 0.3);
  });
});

const driven = instrument((hz, seconds) => {
  const lowPass = filter("low", 0.8);
  const length = seconds + 0.08;
  return clip(length, (time) => {
    const strings = (saw(hz * time) + saw(hz * 1.005 * time)) * decay(time, 0.8);
    return 0.6 * lowPass(Math.tanh(5 * strings), 3000) * swell(time, length, 0.003, 0.08);
  });
});

const organ = instrument((hz, seconds) => {
  const length = seconds + 0.04;
  return clip(length, (time) => {
    const drawbars = sine(hz * time) + 0.7 * sine(2 * hz * time) + 0.5 * sine(3 * hz * time);
    return drawbars * (0.42 + 0.05 * sine(6.4 * time)) * swell(time, length, 0.005, 0.04);
  });
});

const horn = instrument((hz, seconds) => {
  const lowPass = filter("low", 0.5);
  const length = seconds + 0.05;
  return clip(length, (time) => {
    const blown = lowPass(
      saw(glide(time, 0.96 * hz, hz, 0.02)),
      hz * (5 - 3.5 * decay(time, 0.03)),
    );
    return 0.7 * blown * swell(time, length, 0.015, 0.05);
  });
});

const flute = instrument((hz, seconds) => {
  const length = seconds + 0.1;
  return clip(length, (time) => {
    const cycles = hz * time + vibrato(time);
    return (0.7 * sine(cycles) + 0.12 * sine(2 * cycles)) * swell(time, length, 0.05, 0.1);
  });
});

const strings = instrument((hz, seconds) => {
  const lowPass = filter("low");
  const length = seconds + 0.3;
  return clip(length, (time) => {
    const bows = saw(hz * time + vibrato(time)) + saw(hz * 1.003 * time);
    return 0.45 * lowPass(bows, 2000) * swell(time, length, 0.12, 0.3);
  });
});

const lead = instrument((hz, seconds) => {
  const lowPass = filter("low", 0.6);
  return clip(seconds, (time) => {
    const cycles = hz * time + vibrato(time);
    return 0.6 * lowPass(saw(cycles), 2400) * swell(time, seconds, 0.02, 0.06);
  });
});

export const beeper = instrument((hz, seconds) =>
  clip(
    seconds,
    (time) => (sine(hz * time) + sine(3 * hz * time) / 4) * swell(time, seconds, 0.004, 0.02),
  ),
);

export const VOICES: Record<Timbre, Instrument> = {
  bells,
  mallets,
  keys,
  organ,
  driven,
  plucked,
  horn,
  flute,
  strings,
  pad,
  lead,
};

/** The instrument that the words name for the tune, if they name one. */
export function namedInstrument({ words }: Brief): Instrument | undefined {
  const timbre = namedTimbre(words);
  return timbre && VOICES[timbre];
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
    rim: clip(0.1, (time) => (sine(820 * time) + rattle(noise(), 2400)) * decay(time, 0.012)),
    ride: clip(
      0.9,
      (time) => (sizzle(noise(), 5000) + 0.3 * sine(5310 * time)) * 0.6 * decay(time, 0.17),
    ),
    crash: clip(2.4, (time) => sizzle(noise(), 4000) * decay(time, 0.45)),
    hat: clip(0.12, (time) => sizzle(noise(), 5000) * decay(time, 0.018)),
  };
}

/** In cycles. It sets in slowly, as a player's does. */
function vibrato(time: number) {
  return 0.15 * Math.min(1, time * 2) * sine(5.5 * time);
}

/** A piece repeats few notes many times, so each is rendered once. */
function instrument(render: (hz: number, seconds: number) => Clip): Instrument {
  const rendered = new Map<string, Clip>();
  return (note, seconds) => {
    const key = `${note} ${seconds}`;
    const sound = rendered.get(key) ?? render(hzOfNote(note), seconds);
    if (rendered.size > 200) rendered.clear();
    rendered.set(key, sound);
    return sound;
  };
}
