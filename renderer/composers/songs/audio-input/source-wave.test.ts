/*
 * Builds tiny WAVs from byte pieces and checks that `readSourceWave` measures and cuts some of
 * them and answers null for the others.
 */
import { expect, it } from "vitest";
import { createPcm16WaveHeader } from "../../../../shared/wave-header";
import { readSourceWave } from "./source-wave";

/**
 * A mono frame of 16 bits takes 2 bytes, so a second takes 4, and second 1 begins at the third
 * sample.
 */
const RATE_HZ = 2;
const SAMPLES = Int16Array.of(1, 2, 3, 4, 5);
const headerOf = (frameCount: number) => createPcm16WaveHeader(RATE_HZ, 1, frameCount);
const HEADER = headerOf(SAMPLES.length);
const bytesOf = async (blob?: Blob) => blob && [...new Uint8Array(await blob.arrayBuffer())];

it.each<[string, BlobPart[]]>([
  ["a plain file", [HEADER, SAMPLES]],
  [
    "a file with other chunks, one of odd size",
    [HEADER.slice(0, 36), "bext\x01\0\0\0!\0", HEADER.slice(36), SAMPLES, "LIST\0\0\0\0"],
  ],
  ["a recording that was cut off", [headerOf(1000), SAMPLES]],
])("cuts whole seconds out of %s", async (_, parts) => {
  const wave = await readSourceWave(new Blob(parts));

  expect(wave).toMatchObject({ sampleRateHz: RATE_HZ, frameCount: 5 });
  // Second 9 lies past the data: samples 3, 4 and 5 remain, and the new header counts three
  // frames.
  expect(await bytesOf(wave?.excerpt(1, 9))).toEqual(
    await bytesOf(new Blob([headerOf(3), SAMPLES.slice(2)])),
  );
});

// In the last row the file stops after 4 of the 8 bytes that head the data chunk, so no data is
// found.
it.each<[string, BlobPart[]]>([
  ["another format", ["ID3", HEADER, SAMPLES]],
  ["a compressed WAV", [HEADER.with(20, 0x55), SAMPLES]],
  ["a WAV whose length was never written", [HEADER.with(40, 0), SAMPLES]],
  ["a WAV that ends in its header", [HEADER.slice(0, 40)]],
])("leaves %s to the decoder", async (_, parts) => {
  expect(await readSourceWave(new Blob(parts))).toBeNull();
});
