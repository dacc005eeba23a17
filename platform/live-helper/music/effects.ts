import { QUANTUM_FRAMES } from "./voice";

/** In frames, and without a common divisor, so that their echoes never line up. */
const DELAYS = [1433, 1987, 2687, 3343, 3923, 4561];
const RING_FRAMES = 8192;

/** A hall of delay lines that feed each other. */
export class Reverb {
  readonly #lines = DELAYS.map(() => new Float32Array(RING_FRAMES));
  readonly #echoes = DELAYS.map(() => new Float32Array(QUANTUM_FRAMES));
  readonly #dulled = new Float64Array(DELAYS.length);
  readonly #feed = new Float32Array(QUANTUM_FRAMES);
  #position = 0;

  /** Adds the room to one quantum. `space`, from 0 to 1, is both its size and its share. */
  process(left: Float32Array, right: Float32Array, space: number) {
    const feedback = 0.62 + 0.26 * space;
    const wet = 0.05 + 0.17 * space;
    const feed = this.#feed;
    // The trace keeps a dying tail out of the denormal numbers, which are slow.
    for (let frame = 0; frame < QUANTUM_FRAMES; frame++) {
      feed[frame] = ((left[frame] as number) + (right[frame] as number)) * 0.5 + 1e-12;
    }

    for (let index = 0; index < DELAYS.length; index++) {
      const line = this.#lines[index] as Float32Array;
      const echo = this.#echoes[index] as Float32Array;
      const side = index % 2 ? right : left;
      const from = this.#position + RING_FRAMES - (DELAYS[index] as number);
      let dulled = this.#dulled[index] as number;
      for (let frame = 0; frame < QUANTUM_FRAMES; frame++) {
        dulled += 0.45 * ((line[(from + frame) & (RING_FRAMES - 1)] as number) - dulled);
        echo[frame] = dulled * feedback;
        feed[frame] = (feed[frame] as number) - (dulled * feedback * 2) / DELAYS.length;
        side[frame] = (side[frame] as number) + dulled * wet;
      }
      this.#dulled[index] = dulled;
    }

    for (let index = 0; index < DELAYS.length; index++) {
      const line = this.#lines[index] as Float32Array;
      const echo = this.#echoes[(index + 1) % DELAYS.length] as Float32Array;
      for (let frame = 0; frame < QUANTUM_FRAMES; frame++) {
        line[this.#position + frame] = (echo[frame] as number) + (feed[frame] as number);
      }
    }
    this.#position = (this.#position + QUANTUM_FRAMES) % RING_FRAMES;
  }
}

const KNEE = 0.7;
const CEILING = 0.95;

/** Turns loud passages down, and rounds off the peaks that come too fast for that. */
export class Limiter {
  #gain = 1;

  process(left: Float32Array, right: Float32Array) {
    const allowed = Math.min(1, KNEE / Math.max(peakOf(left), peakOf(right), KNEE));
    const before = this.#gain;
    this.#gain += (allowed - before) * (allowed < before ? 0.6 : 0.004);
    for (let frame = 0; frame < QUANTUM_FRAMES; frame++) {
      const gain = before + ((this.#gain - before) * (frame + 1)) / QUANTUM_FRAMES;
      left[frame] = roundOff((left[frame] as number) * gain);
      right[frame] = roundOff((right[frame] as number) * gain);
    }
  }
}

function peakOf(samples: Float32Array) {
  let peak = 0;
  for (let frame = 0; frame < samples.length; frame++)
    peak = Math.max(peak, Math.abs(samples[frame] as number));
  return peak;
}

function roundOff(sample: number) {
  const excess = Math.abs(sample) - KNEE;
  if (excess <= 0) return sample;
  return Math.sign(sample) * (KNEE + (CEILING - KNEE) * Math.tanh(excess / (CEILING - KNEE)));
}

/** A value that follows its target without a jump, and ends exactly on it. */
export class Glide {
  value = 0;

  /** `share` is how much of the remaining way it goes in one quantum. */
  constructor(private readonly share: number) {}

  towards(target: number, atOnce: boolean) {
    const rest = target - this.value;
    this.value = atOnce || Math.abs(rest) < 1e-5 ? target : this.value + rest * this.share;
    return this.value;
  }
}
