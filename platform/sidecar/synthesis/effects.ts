import type { Random } from "../../synthesis/random";
import { decay, glide, hzOfNote, saw, sine, swell } from "../../synthesis/signal";
import type { Brief } from "./brief";
import { type Clip, clip, filter } from "./clip";
import type { Mix } from "./mix";

type Effect = (mix: Mix, random: Random) => void;

/** Every row that the words match is layered: "footsteps in the rain" is both. */
const EFFECTS: [RegExp, Effect][] = [
  [/glass|shatter|smash|\bice\b|crystal|coin/, event(shatter)],
  [/\bmug|\bcup\b|ceramic|\bplate\b|porcelain|clink/, event(clink)],
  [/\bzip/, event(zipper)],
  [/power-?up|level.up|arcade|blip/, event(powerUp)],
  [/electric|spark|\barc\b|static/, event(discharge)],
  [/\bdoor|slam|impact|\bhit|punch|thud|knock|\bdrop|crash|wood/, event(slam)],
  [/thunder|rumbl|quake/, event(rumble)],
  [/explo|boom|blast|cannon|gun/, event(explosion)],
  [/metal|clang|sword|gong|bell|anvil|chain/, event(clang)],
  [/whoosh|swoosh|swish|sweep|riser|transition|fly/, event(whoosh)],
  [/laser|zap|sci-?fi|robot|magic|power(?!-?up)/, repeated(0.7, zap)],
  [/click|button|\btap|tick|\bui\b|notification|switch|typ(e|ing)/, repeated(0.45, click)],
  [/step|walk|running|hoo[fv]|heartbeat/, repeated(0.55, footstep)],
  [/bird|chirp|forest|cricket|jungle/, repeated(0.35, chirp)],
  [/\brain|drizzle|storm|shower/, rain],
  [/fire|crackl|flame|ember|vinyl/, fire],
  [/water|stream|river|creek|brook|bubbl|drip|splash/, water],
  [/\bwind(?!ow)|breeze|ocean|wave|\bsea\b|\bair\b|ambien|crowd|room tone/, wind],
  [/engine|motor|\bhum|(?<!arcade )machine|\bcar\b|drone|train|ship/, engine],
];

export function renderEffect(mix: Mix, { mentions }: Brief, random: Random) {
  const named = EFFECTS.filter(([pattern]) => mentions(pattern)).map(([, effect]) => effect);
  const unnamed = mix.isLoop ? [wind, engine, water] : [whoosh, slam, clang].map(event);
  for (const effect of named.length > 0 ? named.slice(0, 3) : [random.pick(unnamed)])
    effect(mix, random);
}

/** Happens once, or in a loop every few seconds. */
function event(happen: (mix: Mix, at: number, random: Random) => void): Effect {
  return (mix, random) => {
    const times = mix.isLoop ? Math.ceil(mix.seconds / 3) : 1;
    for (let index = 0; index < times; index++)
      happen(mix, 0.02 + (index * mix.seconds) / times, random);
  };
}

/** A small sound, again and again at a slightly uneven pace. */
function repeated(periodSeconds: number, make: (random: Random) => Clip, gain = 0.7): Effect {
  return (mix, random) => {
    for (let at = 0.02; at < mix.seconds; at += periodSeconds * random.between(0.8, 1.2)) {
      mix.add(at, make(random), gain * random.between(0.4, 1), random.between(-0.6, 0.6));
    }
  };
}

/** A continuous sound, one on each side. In a loop its end fades into its beginning. */
function texture(mix: Mix, gain: number, makeSource: () => (time: number) => number) {
  const fadeSeconds = Math.min(0.5, mix.seconds / 4);
  const seconds = mix.seconds + fadeSeconds;
  for (const pan of [-0.7, 0.7]) {
    const source = makeSource();
    const bed = clip(
      seconds,
      (time) => source(time) * Math.sqrt(swell(time, seconds, fadeSeconds, fadeSeconds)),
    );
    mix.add(0, bed, gain, pan);
  }
}

function burst({ noise }: Random, pass: "low" | "band" | "high", hz: number, decaySeconds: number) {
  const shape = filter(pass);
  return clip(6 * decaySeconds, (time) => shape(noise(), hz) * decay(time, decaySeconds));
}

function ping(fromHz: number, toHz: number, decaySeconds: number) {
  return clip(
    6 * decaySeconds,
    (time) => sine(glide(time, fromHz, toHz, decaySeconds)) * decay(time, decaySeconds),
  );
}

function shatter(mix: Mix, at: number, random: Random) {
  mix.add(at, burst(random, "high", 3000, 0.07));
  for (let shard = 0; shard < 70; shard++) {
    const delay = 1.3 * random.between(0, 1) ** 2;
    const hz = random.between(2200, 9000);
    const gain = random.between(0.1, 0.35) * decay(delay, 0.7);
    mix.add(at + delay, ping(hz, hz, random.between(0.01, 0.06)), gain, random.between(-0.8, 0.8));
  }
}

function slam(mix: Mix, at: number, random: Random) {
  mix.add(at, ping(random.between(110, 170), 45, 0.09));
  mix.add(at, burst(random, "low", random.between(500, 1100), 0.07), 2.5);
  mix.add(at + 0.06, burst(random, "band", 2600, 0.012), 0.6, 0.3);
}

/** Something hard and hollow that touches down, and settles in ever quicker bounces. */
function clink(mix: Mix, at: number, random: Random) {
  const hz = random.between(1500, 2100);
  for (const [bounce, delay] of [0, 0.09, 0.15, 0.19].entries()) {
    for (const ratio of [1, 2.4])
      mix.add(at + delay, ping(hz * ratio, hz * ratio, 0.07 / ratio), 0.3 * 0.45 ** bounce);
  }
}

/** A tug, then teeth that pass faster and slower again. */
function zipper(mix: Mix, at: number, random: Random) {
  const seconds = Math.min(1.3, 0.6 * mix.seconds);
  mix.add(at, click(random));
  for (let time = 0; time < seconds; ) {
    const speed = sine(time / seconds / 2);
    const tooth = burst(random, "band", 2200 + 2200 * speed, 0.0016);
    mix.add(at + 0.15 + time, tooth, 0.6 + 0.6 * speed, time / seconds - 0.5);
    time += 1 / (45 + 190 * speed);
  }
  mix.add(at + 0.15 + seconds, click(random), 1.2, 0.5);
}

function powerUp(mix: Mix, at: number, random: Random) {
  const root = random.pick([60, 62, 64]);
  const blips = [0, 4, 7, 5, 9, 12, 7, 11, 14, 12, 16, 19];
  for (const [index, semitones] of blips.entries()) {
    const hz = hzOfNote(root + semitones);
    mix.add(
      at + 0.07 * index,
      clip(0.06, (time) => Math.tanh(6 * sine(hz * time))),
      0.3,
    );
  }
  for (const semitones of [24, 31]) {
    const hz = hzOfNote(root + semitones);
    mix.add(at + 0.07 * blips.length, ping(hz, hz, 0.3), 0.35);
  }
}

/** Charges with a rising whine, then buzzes out. */
function discharge(mix: Mix, at: number, random: Random) {
  mix.add(
    at,
    clip(0.5, (time) => sine(glide(time, 200, 3200, 0.4)) * time),
    0.8,
  );
  const highPass = filter("high");
  const buzz = (time: number) =>
    highPass(random.noise() * saw(110 * time) ** 3, 1500) * decay(time, 0.6);
  mix.add(at + 0.5, clip(3.5, buzz), 1.6);
}

function rumble(mix: Mix, at: number, random: Random) {
  const seconds = Math.min(mix.seconds, 9);
  for (const pan of [-0.6, 0.6]) {
    const lowPass = filter("low");
    const phase = random.between(0, 1);
    const roll = (time: number) => {
      const height =
        swell(time, seconds, seconds / 4, 0.7 * seconds) * (0.7 + 0.3 * sine(1.3 * time + phase));
      return lowPass(random.noise(), 60 + 200 * height) * height;
    };
    mix.add(at, clip(seconds, roll), 5, pan);
  }
}

function explosion(mix: Mix, at: number, random: Random) {
  const lowPass = filter("low");
  const blast = (time: number) =>
    lowPass(random.noise(), 90 + 2500 * decay(time, 0.15)) * decay(time, 0.9);
  mix.add(at, clip(5, blast), 4);
  mix.add(at, ping(90, 30, 0.3), 0.8);
}

function clang(mix: Mix, at: number, random: Random) {
  const hz = random.between(240, 620);
  mix.add(at, burst(random, "band", 4000, 0.01));
  for (const ratio of [1, 2.32, 2.76, 4.25, 5.4, 6.63, 8.93]) {
    mix.add(at, ping(hz * ratio, hz * ratio, 0.7 / ratio ** 0.6), 0.3, random.between(-0.5, 0.5));
  }
}

function whoosh(mix: Mix, at: number, random: Random) {
  const seconds = Math.min(mix.seconds, random.between(1, 2));
  const bandPass = filter("band", 0.5);
  const rush = (time: number) => {
    const height = sine(time / seconds / 2) ** 3;
    return bandPass(random.noise(), 250 + 2800 * height) * height;
  };
  mix.add(at, clip(seconds, rush));
}

function zap(random: Random) {
  return ping(random.between(2200, 4200), 120, 0.08);
}

function click(random: Random) {
  return burst(random, "band", random.between(1800, 3200), 0.005);
}

function footstep(random: Random) {
  return burst(random, "low", random.between(500, 900), 0.035).map((sample) => 4 * sample);
}

function chirp(random: Random) {
  return ping(random.between(2200, 3400), random.between(3000, 5200), 0.035);
}

function rain(mix: Mix, random: Random) {
  texture(mix, 0.15, () => {
    const bandPass = filter("band", 1.4);
    return () => bandPass(random.noise(), 3500);
  });
  repeated(0.03, click, 0.3)(mix, random);
}

function fire(mix: Mix, random: Random) {
  texture(mix, 0.6, () => {
    const lowPass = filter("low");
    return () => lowPass(random.noise(), 260);
  });
  repeated(
    0.06,
    () => (random.chance(0.5) ? burst(random, "high", 2500, 0.002) : click(random)),
    0.4,
  )(mix, random);
}

function water(mix: Mix, random: Random) {
  texture(mix, 0.15, () => {
    const bandPass = filter("band");
    return (time) => bandPass(random.noise(), 1100 + 300 * sine(1.7 * time));
  });
  const bubble = () => {
    const hz = random.between(350, 1300);
    return ping(hz, 1.8 * hz, 0.02);
  };
  repeated(0.07, bubble, 0.25)(mix, random);
}

function wind(mix: Mix, random: Random) {
  texture(mix, 0.5, () => {
    const bandPass = filter("band", 0.4);
    const phase = random.between(0, 1);
    return (time) => {
      const gust = 0.6 + 0.25 * sine(time / 5.3 + phase) + 0.15 * sine(time / 1.9 + phase);
      return bandPass(random.noise(), 150 + 600 * gust) * gust;
    };
  });
}

function engine(mix: Mix, random: Random) {
  const hz = random.between(38, 70);
  texture(mix, 0.3, () => {
    const lowPass = filter("low", 0.6);
    return (time) => lowPass(saw(hz * time + 0.4 * sine(time / 2)) + 0.8 * random.noise(), 420);
  });
}
