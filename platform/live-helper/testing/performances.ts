import { helperControls } from "../../../main/inference/live/session-record";
import type { HelperControls } from "../../../shared/instruments/helper-contract";
import { DEFAULT_LIVE_CONTROLS } from "../../../shared/instruments/live-controls";
import { factoryState } from "../music/music-state";
import { styleOfWords } from "../music/style";
import { type Performance, Synthesiser } from "../music/synthesiser";

export const SIX_PROMPTS = [
  "Dreamy Ambient Pads",
  "Jazz Piano Trio",
  "Synthwave",
  "Saturated Gamelan Choir",
  "Reggae Rhythm Guitar",
  "Violin Chamber Ensemble",
];

type Change = Partial<Omit<Performance, "controls">> & { controls?: Partial<HelperControls> };

/** A synthesiser that plays an even blend, as fast as it is asked to. */
export function perform(prompts: string[], change: Change = {}, state = factoryState()) {
  const performance: Performance = {
    blend: new Map(prompts.map((prompt) => [styleOfWords(prompt), 1 / prompts.length])),
    isSolo: false,
    isPlaying: true,
    heldNotes: [],
    ...change,
    controls: { ...helperControls(DEFAULT_LIVE_CONTROLS), ...change.controls },
  };
  const synthesiser = new Synthesiser(state, performance);
  return {
    performance,
    synthesiser,
    /** The left channel of the next seconds. */
    play(seconds: number) {
      const block = new Int16Array(2 * Math.round(seconds * 48_000));
      synthesiser.render(block);
      return block.filter((_, index) => index % 2 === 0);
    },
  };
}

export function peakOf(samples: Int16Array) {
  return samples.reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0) / 32_768;
}

const STRETCH_FRAMES = 2400;

/**
 * The MIDI note whose frequency is strongest. Short stretches are measured one by one: over the
 * whole, a note that is struck again or loses frames can cancel itself, and leave its overtone.
 */
export function loudestNote(samples: Int16Array) {
  const strengths = Array.from({ length: 100 }, (_, note) => {
    const turn = (2 * Math.PI * 440 * 2 ** ((note - 69) / 12)) / 48_000;
    let strength = 0;
    for (let start = 0; start < samples.length; start += STRETCH_FRAMES) {
      const stretch = samples.subarray(start, start + STRETCH_FRAMES);
      const along = (wave: typeof Math.sin) =>
        stretch.reduce((sum, sample, frame) => sum + sample * wave(turn * frame), 0);
      strength += Math.hypot(along(Math.sin), along(Math.cos));
    }
    return strength;
  });
  return strengths.indexOf(Math.max(...strengths));
}
