import { decay, hzOfNote, sine } from "../../synthesis/signal";
import type { Patch } from "./patches";
import { SAMPLE_RATE_HZ, SINE_TABLE, TABLE_SIZE, wavetable } from "./wavetables";

/** Everything is rendered in pieces of this length, so the size of an output block changes nothing. */
export const QUANTUM_FRAMES = 64;
export const QUANTUM_SECONDS = QUANTUM_FRAMES / SAMPLE_RATE_HZ;

const INAUDIBLE = 0.0003;
const QUICK_RELEASE_SECONDS = 0.012;
const VIBRATO_HZ = 5.2;
const CENTS_PER_UNIT = 1200 / Math.LN2;

/** Every voice's patch begins as this one. Objects of one shape are read several times faster. */
const PLAIN: Required<Patch> = {
  wave: "sine",
  level: 1,
  detuneCents: 0,
  bend: { ratio: 1, depth: 0, decay: 1 },
  noise: 0,
  drop: 1,
  vibratoCents: 0,
  attack: 0,
  decay: 1,
  sustain: 0,
  release: 1,
  cutoffHz: 0,
  sweep: 0,
  highPass: false,
};

export interface Strike {
  patch: Patch;
  note: number;
  velocity: number;
  /** Infinity holds it until it is released. */
  seconds: number;
  delaySeconds?: number;
  /** From -1, left, to 1. */
  pan: number;
  /** Scales the filter's corner. */
  brightness: number;
}

/** One sounding note: two oscillators and noise through a filter. */
export class Voice {
  readonly #patch: Required<Patch>;
  readonly #level: number;
  readonly #cornerHz: number;
  readonly #pan: number;
  readonly #table: Float32Array;
  readonly #hz: number;
  #age: number;
  #releaseAt: number;
  #releaseSeconds: number;
  #released = 1;
  #amplitude = 0;
  #phase = 0;
  #secondPhase = 0;
  #bendPhase = 0;
  #low = 0;
  #band = 0;
  #noise: number;
  isOver = false;

  constructor(strike: Strike, noiseSeed: number) {
    this.#patch = Object.assign({ ...PLAIN }, strike.patch);
    this.#level = strike.patch.level * strike.velocity;
    this.#cornerHz = strike.patch.cutoffHz * strike.brightness;
    this.#pan = strike.pan;
    this.#hz = hzOfNote(strike.note);
    this.#table = wavetable(strike.patch.wave, this.#hz);
    this.#age = -(strike.delaySeconds ?? 0);
    this.#releaseAt = strike.seconds;
    this.#releaseSeconds = strike.patch.release;
    this.#noise = noiseSeed | 1;
  }

  release({ quickly = false } = {}) {
    this.#releaseAt = Math.min(this.#releaseAt, this.#age);
    if (quickly) this.#releaseSeconds = QUICK_RELEASE_SECONDS;
  }

  /** Adds one quantum to both channels. A change of `gain` is spread over it. */
  render(left: Float32Array, right: Float32Array, gain: number) {
    this.#age += QUANTUM_SECONDS;
    const age = this.#age;
    if (age <= 0) return;
    const patch = this.#patch;

    if (age > this.#releaseAt) this.#released *= decay(QUANTUM_SECONDS, this.#releaseSeconds);
    const body = (patch.sustain + (1 - patch.sustain) * decay(age, patch.decay)) * this.#released;
    const loudness = body * this.#level * gain;
    this.isOver = loudness < INAUDIBLE && (age > this.#releaseAt || patch.sustain === 0);
    const target = this.isOver ? 0 : loudness * Math.min(1, age / patch.attack);
    if (target === 0 && this.#amplitude === 0) return;

    const vibratoCents = patch.vibratoCents * Math.min(1, age) * sine(age * VIBRATO_HZ);
    const drop = patch.drop > 1 ? 1 + (patch.drop - 1) * decay(age, 0.025) : 1;
    const step =
      (this.#hz * drop * (1 + vibratoCents / CENTS_PER_UNIT) * TABLE_SIZE) / SAMPLE_RATE_HZ;
    const spread = 1 + patch.detuneCents / CENTS_PER_UNIT;
    const { bend } = patch;
    const firstStep = step / Math.sqrt(spread);
    const secondStep = step * spread;
    const bendStep = step * bend.ratio;
    const bendDepth = bend.depth && bend.depth * decay(age, bend.decay) * TABLE_SIZE;
    const cornerHz = this.#cornerHz * (1 + patch.sweep * decay(age, 0.12));
    this.#sound(
      left,
      right,
      target,
      firstStep,
      secondStep,
      bendStep,
      bendDepth,
      cornerHz,
      patch.noise,
      patch.highPass,
    );
  }

  /** Apart from the patch, whose every new kind has V8 compile anew, and often leave a loop slow. */
  #sound(
    left: Float32Array,
    right: Float32Array,
    target: number,
    firstStep: number,
    secondStep: number,
    bendStep: number,
    bendDepth: number,
    cornerHz: number,
    noiseShare: number,
    isHighPass: boolean,
  ) {
    let amplitude = this.#amplitude;
    this.#amplitude = target;
    const amplitudeStep = (target - amplitude) / QUANTUM_FRAMES;
    const noiseLevel = noiseShare / 2 ** 31;
    const toneLevel = 1 - noiseShare;

    // A state-variable filter of the kind that stays stable up to the highest corner.
    const warp = Math.tan(
      (Math.PI * Math.min(16_000, Math.max(cornerHz, this.#hz * 1.5))) / SAMPLE_RATE_HZ,
    );
    const damping = 1.2;
    const scale = 2 / (1 + warp * (warp + damping));
    const bandKeep = scale - 1;
    const crossing = scale * warp;
    const lowPull = crossing * warp;
    const toLeft = Math.sqrt((1 - this.#pan) / 2);
    const toRight = Math.sqrt((1 + this.#pan) / 2);

    const table = this.#table;
    let phase = this.#phase;
    let secondPhase = this.#secondPhase;
    let bendPhase = this.#bendPhase;
    let lowState = this.#low;
    let bandState = this.#band;
    let noise = this.#noise;
    for (let frame = 0; frame < QUANTUM_FRAMES; frame++) {
      const offset = TABLE_SIZE + bendDepth * (SINE_TABLE[bendPhase & (TABLE_SIZE - 1)] as number);
      const tone = 0.72 * read(table, phase + offset) + 0.28 * read(table, secondPhase + offset);
      noise = (Math.imul(noise, 1_664_525) + 1_013_904_223) | 0;
      const input = tone * toneLevel + noise * noiseLevel;
      const error = input - lowState;
      const nextBand = bandKeep * bandState + crossing * error;
      const nextLow = lowState + crossing * bandState + lowPull * error;
      const low = (lowState + nextLow) * 0.5;
      const high = input - low - damping * (bandState + nextBand) * 0.5;
      bandState = nextBand;
      lowState = nextLow;

      amplitude += amplitudeStep;
      const sample = (isHighPass ? high : low) * amplitude;
      left[frame] = (left[frame] as number) + sample * toLeft;
      right[frame] = (right[frame] as number) + sample * toRight;
      phase += firstStep;
      secondPhase += secondStep;
      bendPhase += bendStep;
    }
    this.#phase = phase % TABLE_SIZE;
    this.#secondPhase = secondPhase % TABLE_SIZE;
    this.#bendPhase = bendPhase % TABLE_SIZE;
    this.#low = lowState;
    this.#band = bandState;
    this.#noise = noise;
  }
}

function read(table: Float32Array, position: number) {
  const whole = position | 0;
  const index = whole & (TABLE_SIZE - 1);
  const before = table[index] as number;
  return before + ((table[index + 1] as number) - before) * (position - whole);
}
