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

export function sine(cycles: number) {
  return Math.sin(2 * Math.PI * cycles);
}

export function saw(cycles: number) {
  return 2 * (cycles % 1) - 1;
}

export function decay(time: number, seconds: number) {
  return Math.exp(-time / seconds);
}

/** Rises over `attackSeconds`, holds, and falls over the last `releaseSeconds`. */
export function swell(
  time: number,
  seconds: number,
  attackSeconds: number,
  releaseSeconds: number,
) {
  return Math.max(0, Math.min(1, time / attackSeconds, (seconds - time) / releaseSeconds));
}

/** The cycles that a pitch has gone through which glides from one frequency towards another. */
export function glide(time: number, fromHz: number, toHz: number, seconds: number) {
  return toHz * time + (fromHz - toHz) * seconds * (1 - decay(time, seconds));
}

/** A two-pole filter with a memory: make one per sound, and feed it every sample in turn. */
export function filter(pass: "low" | "band" | "high", damping = 1) {
  let low = 0;
  let band = 0;
  return (input: number, cutoffHz: number) => {
    // Above some 5 kHz this kind of filter stops being stable.
    const step = Math.min(0.75, (2 * Math.PI * cutoffHz) / SAMPLE_RATE_HZ);
    low += step * band;
    const high = input - low - damping * band;
    band += step * high;
    if (pass === "low") return low;
    return pass === "band" ? band : high;
  };
}
