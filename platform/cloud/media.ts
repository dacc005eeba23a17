import { createHash } from "node:crypto";
import { runFfmpeg } from "../ffmpeg/ffmpeg";
import { chunkOf } from "../synthesis/wave-chunks";

/** With a tag in front, where the real ones carry their provenance. */
export function encodeMp3(wave: Buffer) {
  const output = ["-metadata", "comment=Made by the stand-in", "-compression_level", "9"];
  return runFfmpeg(["-f", "wav", "-i", "pipe:0", ...output, "-f", "mp3", "pipe:1"], wave);
}

/** Four colours that follow from the prompt, blended into each other. */
export function coverImage(prompt: string) {
  const corners = createHash("sha256").update(prompt).digest().subarray(0, 12);
  const input = ["-f", "rawvideo", "-pix_fmt", "rgb24", "-s", "2x2", "-i", "pipe:0"];
  const output = ["-vf", "scale=512:512", "-c:v", "libwebp", "-f", "image2pipe", "pipe:1"];
  return runFfmpeg([...input, ...output], corners);
}

/** Keeps only the bytes by which a format is recognised. */
export function noAudio(audio: Buffer) {
  return Buffer.concat([audio.subarray(0, 12), Buffer.alloc(4000, "no audio ")]);
}

/** NaN for anything but a WAV. */
export function waveSeconds(wave: Buffer) {
  const format = chunkOf(wave, "fmt ");
  const data = chunkOf(wave, "data");
  if (!format || format.length < 12 || !data) return Number.NaN;
  const bytesPerSecond = format.readUInt32LE(8);
  return data.length / bytesPerSecond;
}
