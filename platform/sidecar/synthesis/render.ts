import { seededRandom } from "../../synthesis/random";
import { readBrief } from "./brief";
import { renderEffect } from "./effects";
import { renderHit } from "./hits";
import { Mix } from "./mix";
import { renderMusic } from "./music";
import { renderSong } from "./song";
import type { SourceAudio } from "./source-audio";
import { renderAlarm, renderRingtone } from "./tones";

const RENDERERS = {
  song: renderSong,
  music: renderMusic,
  hit: renderHit,
  effect: renderEffect,
  ringtone: renderRingtone,
  alarm: renderAlarm,
};

/** A WAV file for a compiled prompt. The same prompt, length and seed give the same bytes. */
export function renderPrompt(
  {
    prompt,
    seconds,
    seed,
    source,
  }: { prompt: string; seconds: number; seed: number; source?: SourceAudio },
  onProgress: (share: number) => void = () => {},
): Buffer {
  const brief = readBrief(prompt);
  const mix = new Mix(seconds, brief.isLoop, onProgress);
  RENDERERS[brief.kind](mix, brief, seededRandom(`${seed} ${prompt}`));
  const isSpacious = brief.mentions(/reverb|hall|cave|stairwell|cathedral|ambient|cinematic|echo/);
  mix.addRoom(brief.mentions(/\bdry\b/) ? 0.02 : isSpacious ? 0.3 : 0.1);
  if (source) mix.addSource(source);
  return mix.toWave();
}
