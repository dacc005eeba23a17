export type FilterPass = "low" | "band" | "high";

export function hzOfNote(midiNote: number) {
  return 440 * 2 ** ((midiNote - 69) / 12);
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
export function twoPoleFilter(sampleRateHz: number, pass: FilterPass, damping = 1) {
  let low = 0;
  let band = 0;
  return (input: number, cutoffHz: number) => {
    // Above some 5 kHz this kind of filter stops being stable.
    const step = Math.min(0.75, (2 * Math.PI * cutoffHz) / sampleRateHz);
    low += step * band;
    const high = input - low - damping * band;
    band += step * high;
    if (pass === "low") return low;
    return pass === "band" ? band : high;
  };
}
