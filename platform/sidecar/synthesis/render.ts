import { readBrief } from "./brief";
import { renderEffect } from "./effects";
import { Mix } from "./mix";
import { renderMusic } from "./music";
import { seededRandom } from "./random";
import { renderAlarm, renderRingtone } from "./tones";

const RENDERERS = {
  music: renderMusic,
  effect: renderEffect,
  ringtone: renderRingtone,
  alarm: renderAlarm,
};

/** A WAV file for a compiled prompt. The same prompt, length and seed give the same bytes. */
export function renderPrompt(
  { prompt, seconds, seed }: { prompt: string; seconds: number; seed: number },
  onProgress: (share: number) => void = () => {},
): Buffer {
  const brief = readBrief(prompt);
  const mix = new Mix(seconds, brief.isLoop, onProgress);
  RENDERERS[brief.kind](mix, brief, seededRandom(`${seed} ${prompt}`));
  const isSpacious = brief.mentions(/reverb|hall|cave|stairwell|cathedral|ambient|cinematic|echo/);
  mix.addRoom(brief.mentions(/\bdry\b/) ? 0.02 : isSpacious ? 0.3 : 0.1);
  return mix.toWave();
}
