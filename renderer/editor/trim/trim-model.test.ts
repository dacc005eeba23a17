/*
 * Checks the trim arithmetic with tables of numbers: conversion between source frames and decoded
 * samples, snapping to the beat, and the limits on moving an edge.
 */
import { expect, it } from "vitest";
import {
  applyClipTrimDelta,
  createTrimGeometry,
  samplesPerBeat,
  snapTrimDeltaToBeat,
} from "./trim-model";

/**
 * Start and offset agree, as the model expects; the source lasts 2 seconds at 48,000 Hz.
 */
const clip = (offsetSamples: number, durationSamples: number) => ({
  startSample: offsetSamples,
  offsetSamples,
  durationSamples,
  sourceDurationSamples: 96_000,
});

it.each([36_000, 35_999, 36_001])(
  "gets every trim back from a decoding of %d samples",
  (length) => {
    // 33,075 frames at 44,100 Hz are 0.75 seconds, or 36,000 samples at 48,000 Hz. The other two
    // lengths are a decoder's one sample less or more.
    const source = { sourceSampleRateHz: 44_100, sourceFrameCount: 33_075 };
    const geometry = createTrimGeometry(source, { sampleRate: 48_000, length });
    const trims = Array.from({ length: 3000 }, (_, index) => ({
      startFrame: index,
      endFrame: 33_075 - 7 * index,
    }));
    // Frame 2205 lands on 2205 × 48,000 / 44,100 = sample 2400.
    const clips = trims.map(geometry.decodedGeometryFromTrim);
    expect(clips.map(geometry.sourceTrimFromDecodedClip)).toEqual(trims);
    expect(clips[0]).toEqual({ startSample: 0, offsetSamples: 0, durationSamples: length });
    expect(clips[2205]).toMatchObject({ startSample: 2400, offsetSamples: 2400 });
  },
);

// At 120 BPM a beat is 24,000 samples, so 12,000 is the halfway point that rounds up. The right
// edge at 91,000 moves to 81,000, snaps to 72,000 and so has a delta of -19,000.
it.each([
  ["left", clip(0, 96_000), 11_999, 120, 0],
  ["left", clip(0, 96_000), 12_000, 120, 24_000],
  ["left", clip(1000, 90_000), 20_000, 120, 23_000],
  ["right", clip(1000, 90_000), -10_000, 120, -19_000],
  ["right", clip(1000, 90_000), -10_000, null, -10_000],
] as const)(
  "snaps the %s edge of %j, moved by %d at %s BPM, by %d",
  (edge, from, delta, tempo, to) => {
    expect(snapTrimDeltaToBeat(from, edge, delta, samplesPerBeat(tempo, 48_000))).toBe(to);
  },
);

// With a minimum of 4800, a clip of 50,000 can lose 45,200, which puts its left edge at 46,200.
// The 3000-sample clip is already below the minimum and keeps its length. Fractions are cut off:
// 10.9 moves by 10.
it.each([
  ["left", clip(1000, 50_000), 1e6, clip(46_200, 4800)],
  ["left", clip(1000, 50_000), -1e6, clip(0, 51_000)],
  ["right", clip(1000, 50_000), 1e6, clip(1000, 95_000)],
  ["right", clip(1000, 50_000), -1e6, clip(1000, 4800)],
  ["right", clip(1000, 3000), -100, clip(1000, 3000)],
  ["left", { ...clip(1000, 50_000), startSample: 0 }, 10.9, clip(1010, 49_990)],
] as const)("moves the %s edge of %j by %d to %j", (edge, from, delta, to) => {
  expect(applyClipTrimDelta(from, edge, delta, 4800)).toEqual(to);
});
