import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { waveBytes } from "../../main/inference/testing/wave-bytes";
import { temporaryFolder } from "../../tests/setup/temporary-folder";
import { runFfmpeg } from "../ffmpeg/ffmpeg";
import { convertWave } from "./convert";
import { decodeToWave } from "./decode";

const SECOND = Int16Array.from({ length: 88_200 }, (_, index) => 9000 * Math.sin(index / 40));

function files(content: Uint8Array) {
  const folder = temporaryFolder();
  const input = join(folder, "-take %d.bin");
  writeFileSync(input, content);
  return { input, output: join(folder, "output.partial") };
}

const decoded = (path: string) => runFfmpeg(["-i", `file:${path}`, "-f", "s16le", "pipe:1"]);

it.each(["aiff", "flac"] as const)("keeps every sample in %s", async (format) => {
  const { input, output } = files(waveBytes(SECOND));
  await convertWave(format, input, output);
  expect((await decoded(output)).equals(Buffer.from(SECOND.buffer))).toBe(true);
});

it.each(["aac", "m4a", "m4r", "mp4"] as const)("keeps length and level in %s", async (format) => {
  const { input, output } = files(waveBytes(SECOND));
  await convertWave(format, input, output);
  const samples = new Int16Array(Uint8Array.from(await decoded(output)).buffer);
  expect(samples.length / SECOND.length).toBeCloseTo(1.02, 1);
  expect(Math.max(...samples.subarray(20_000, 30_000)) / 9000).toBeCloseTo(1, 1);
});

it("gives even a single frame an audio track", async () => {
  const { input, output } = files(waveBytes(1));
  await convertWave("m4a", input, output);
  expect((await decoded(output)).length).toBeGreaterThan(0);
});

it("decodes a WAV of a high rate to the plain header", async () => {
  const wave = waveBytes(SECOND, { sampleRateHz: 96_000, channelCount: 1 });
  const { input, output } = files(wave);
  await decodeToWave(input, output);
  expect(readFileSync(output).equals(wave)).toBe(true);
});

it.each([
  { name: "an MP3", encoding: ["-f", "mp3"] },
  { name: "a WAV of six 24-bit channels", encoding: "-ac 6 -c:a pcm_s24le -f wav".split(" ") },
])("decodes $name to stereo at its rate", async ({ encoding }) => {
  const source = await runFfmpeg(["-i", "pipe:0", ...encoding, "pipe:1"], waveBytes(SECOND));
  const { input, output } = files(source);
  await decodeToWave(input, output);
  const wave = readFileSync(output);
  expect(wave.subarray(8, 40)).toEqual(waveBytes(1).subarray(8, 40));
  expect(wave.readUInt32LE(40)).toBe(wave.length - 44);
  expect(wave.length / SECOND.byteLength).toBeCloseTo(1.02, 1);
});

it("refuses audio that would fill the drive, and leaves nothing of it", async () => {
  const { input, output } = files(waveBytes(SECOND));
  await expect(decodeToWave(input, output, 50_000)).rejects.toMatchObject({ status: 65 });
  expect(existsSync(output)).toBe(false);
});

it.each([
  { name: "text", content: Buffer.from("<html>Try again later</html>") },
  { name: "a playlist", content: Buffer.from("ffconcat version 1.0\nfile other.wav\n") },
  { name: "a WAV without samples", content: waveBytes(0) },
])("refuses $name as no audio", async ({ content }) => {
  const { input, output } = files(content);
  await expect(decodeToWave(input, output)).rejects.toMatchObject({ status: 65 });
  expect(existsSync(output)).toBe(false);
});

it("doesn't blame the data for a file that is missing", async () => {
  const { input, output } = files(waveBytes());
  await expect(decodeToWave(`${input}.gone`, output)).rejects.not.toHaveProperty("status");
});
