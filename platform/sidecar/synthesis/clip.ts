import { type FilterPass, twoPoleFilter } from "../../synthesis/signal";

export const SAMPLE_RATE_HZ = 44_100;

/** A short mono sound. */
export type Clip = Float32Array;

const EDGE_FRAMES = 64;

/** Samples a function of time. Both ends are eased to zero, so no clip can click. */
export function clip(seconds: number, at: (time: number) => number): Clip {
  const samples = new Float32Array(Math.max(1, Math.round(seconds * SAMPLE_RATE_HZ)));
  for (let frame = 0; frame < samples.length; frame++) {
    const edge = Math.min(1, frame / EDGE_FRAMES, (samples.length - 1 - frame) / (4 * EDGE_FRAMES));
    samples[frame] = at(frame / SAMPLE_RATE_HZ) * edge;
  }
  return samples;
}

export function filter(pass: FilterPass, damping = 1) {
  return twoPoleFilter(SAMPLE_RATE_HZ, pass, damping);
}
