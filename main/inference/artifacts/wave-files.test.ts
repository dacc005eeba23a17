import { execFileSync } from "node:child_process";
import { symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { chunk, formatChunk, riff, waveBytes } from "../testing/wave-bytes";
import { readPcm16WaveLayout, readWaveMetadata } from "./wave-files";

const format = formatChunk();
const data = (bytes = 8) => chunk("data", Buffer.alloc(bytes));
const fillers = (count: number) => Array.from({ length: count }, () => chunk("JUNK", Buffer.of()));
const oddList = (padded: boolean) => chunk("LIST", Buffer.alloc(3), { padded });

function stored(bytes: Buffer) {
  const path = join(temporaryFolder(), "take.wav");
  writeFileSync(path, bytes);
  return path;
}

it.each([
  ["the usual header", riff(format, data()), 44],
  ["data before the format", riff(data(), format), 20],
  ["a padded chunk of odd size", riff(format, oddList(true), data()), 56],
  ["two data chunks", riff(data(), data(16), format), 20],
  ["bytes behind the container", Buffer.concat([riff(format, data()), Buffer.alloc(5)]), 44],
  ["data as the 1024th chunk", riff(format, ...fillers(1022), data()), 44 + 1022 * 8],
])("finds the samples of a file with %s", (_, bytes, dataOffset) => {
  expect(readPcm16WaveLayout(stored(bytes))).toMatchObject({
    sampleRateHz: 44_100,
    channelCount: 2,
    frameCount: 2,
    dataOffset,
  });
});

it.each([
  ["Invalid RIFF/WAVE output", Buffer.from("ID3 and then an MP3")],
  ["Invalid RIFF container bounds", waveBytes().subarray(0, 100)],
  ["WAV contains too many chunks", riff(format, ...fillers(1023), data())],
  ["Invalid WAV chunk bounds", riff(format, data().subarray(0, 12))],
  ["Invalid WAV fmt chunk", riff(chunk("fmt ", Buffer.alloc(14)), data())],
  ["Invalid WAV chunk padding", riff(format, oddList(false))],
  ["WAV is missing required fmt or data metadata", riff(format)],
  ["WAV is missing required fmt or data metadata", riff(formatChunk({ sampleRateHz: 0 }), data())],
  ["WAV data is not frame aligned", riff(format, data(6))],
  ["WAV frame count is invalid", riff(format, data(0))],
])("refuses malformed file %#: %s", (message, bytes) => {
  expect(() => readWaveMetadata(stored(bytes))).toThrow(message);
});

it.each([{ formatTag: 0xfffe }, { bitsPerSample: 24 }])(
  "measures %j, but not as PCM16",
  (shape) => {
    const path = stored(riff(formatChunk(shape), data(12)));
    expect(readWaveMetadata(path).sampleRateHz).toBe(44_100);
    expect(() => readPcm16WaveLayout(path)).toThrow("require interleaved 16-bit PCM audio");
  },
);

it("neither follows a link nor waits on a pipe", () => {
  const path = stored(waveBytes());
  symlinkSync(path, `${path}.link`);
  execFileSync("mkfifo", [`${path}.pipe`]);
  expect(() => readWaveMetadata(`${path}.link`)).toThrow("ELOOP");
  expect(() => readWaveMetadata(`${path}.pipe`)).toThrow("WAV source is not a regular file");
});
