/*
 * Checks the mapping between seconds, fractions and a trim, and the way peaks become amplitudes,
 * bars and time labels. The cases lean on edges: times outside the trim, NaN, ranges past the end
 * and more bars than values.
 */
import { expect, it } from "vitest";
import { PeakStore } from "../../../shared/peaks/peak-store";
import { formatPlaybackTime } from "../cards/playback-time";
import { barLevels } from "../cards/waveform-view";
import { previewTrack } from "../testing/tracks";
import {
  fractionOfViewAtTime,
  generatedAudioTrimBounds,
  normalizedPeakAmplitudes,
  playbackStartInView,
  timeAtFractionOfView,
} from "./trim-view";

/**
 * The expectations below rest on a trim from 2 to 6 seconds, so 3 is a quarter of the way in.
 */
const view = generatedAudioTrimBounds(previewTrack("kick"));

it("maps times and fractions into the trim, whatever it is given", () => {
  expect([1, 3, 9, NaN].map((time) => fractionOfViewAtTime(view, time))).toEqual([0, 0.25, 1, 0]);
  expect([-1, 0.25, 1.5, NaN].map((part) => timeAtFractionOfView(view, part))).toEqual([
    2, 3, 6, 2,
  ]);
  // Both edges count as outside: a time at the very end starts over instead of playing nothing.
  expect([2, 3, 6, NaN].map((time) => playbackStartInView(view, time, false))).toEqual([
    2, 3, 2, 2,
  ]);
  expect(playbackStartInView(view, 3, true)).toBe(2);
});

it.each([
  { trim: { startFrame: 5, endFrame: 5 } },
  { trim: { startFrame: -1, endFrame: 5 } },
  { trim: { startFrame: 0, endFrame: 10_001 } },
  { trim: { startFrame: 0.5, endFrame: 5 } },
  { sourceSampleRateHz: 0 },
])("refuses %o", (change) => {
  expect(() => generatedAudioTrimBounds(previewTrack("kick", change))).toThrow(
    "The generated audio card has invalid source or trim metadata.",
  );
});

it("gives the amplitudes of the pixels that cover a range", () => {
  // Four pixels of 10 frames, each stored as its least and then its greatest value.
  const data = [Int8Array.of(-1, 1, -128, 5, -3, 127, -9, 9)];
  const peaks = new PeakStore({
    sampleRate: 1,
    sourceFrameCount: 40,
    samplesPerPixel: 10,
    bits: 8,
    data,
  });
  const amplitudes = (startFrame: number, endFrame: number) =>
    normalizedPeakAmplitudes(peaks, { startFrame, endFrame }).map((channel) => [...channel]);
  // Frames 15 to 20 touch the second and third pixels, giving 128 / 128 and 127 / 128.
  expect(amplitudes(15, 21)).toEqual([[1, 0.9921875]]);
  expect(amplitudes(50, 60)).toEqual([[]]);
});

it("loses no peak between two bars, and stretches a short sound over all of them", () => {
  expect([...barLevels(Float32Array.of(0, 0.5, 0, 0, 1), 2)]).toEqual([0.5, 1]);
  expect([...barLevels(Float32Array.of(0.5, 1), 4)]).toEqual([0.5, 0.5, 1, 1]);
});

// 8.2 - 0.2 comes out a shade under 8 in floating point, and must still not be written as 0:07.
it.each([
  [65.4, true, "1:05.4"],
  [3.3, true, "0:03.3"],
  [8.2 - 0.2, false, "0:08"],
  [-3, false, "0:00"],
  [3600, false, "60:00"],
])("writes %d seconds", (seconds, tenths, text) => {
  expect(formatPlaybackTime(seconds, tenths)).toBe(text);
});
