import { expect, it } from "vitest";
import { bucketAudiogramPeaks } from "./bars";
import { fittedLines } from "./fitted-lines";
import { type AudiogramBox, audiogramLayout } from "./layout";
import { audiogramFrameCount } from "./manifest";

const corners = ({ x, y, width, height }: AudiogramBox) => [x, y, width, height];

it.each([
  [
    "square",
    [86, 756, 908, 119],
    [207, 86, 787, 97],
    [744, 91, 250, 88],
    [91, 51, 41, 45, 42, 988],
  ],
  [
    "vertical",
    [86, 1459, 908, 192],
    [207, 154, 787, 97],
    [683, 154, 311, 108],
    [91, 68, 54, 59, 57, 1757],
  ],
  [
    "landscape",
    [154, 756, 1612, 119],
    [275, 86, 1491, 97],
    [1516, 91, 250, 88],
    [85, 51, 41, 45, 42, 988],
  ],
] as const)("lays out the %s frame", (aspect, waveform, brandName, badge, sizes) => {
  const it = audiogramLayout(aspect);
  expect([it.waveform, it.brandName, it.badge].map(corners)).toEqual([waveform, brandName, badge]);
  const fontSizes = [it.brandFontSize, it.badgeFontSize, it.subtitleFontSize, it.timeFontSize];
  expect([it.barCount, ...fontSizes, it.timeBaselineY]).toEqual(sizes);
  expect(it.barCount * (it.barWidth + it.barGap) - it.barGap).toBeCloseTo(it.waveform.width);
});

it.each([
  ["square", "W".repeat(12), [157, 308, 226, 556]],
  ["square", "WWWWW WWWWW", [157, 241, 349, 594]],
  ["square", "  ", [157, 241, 349, 594]],
  ["square", "a".repeat(19), [130, 238, 366, 626]],
  ["square", "a".repeat(53), [70, 238, 366, 626]],
  ["landscape", "", [157, 270, 302, 594]],
  ["landscape", "a".repeat(53), [86, 238, 366, 626]],
  ["vertical", "🎹".repeat(12), [184, 598, 436, 1056]],
  ["vertical", "a".repeat(18), [184, 550, 532, 1104]],
  ["vertical", "a".repeat(32), [157, 502, 628, 1152]],
  ["vertical", "a".repeat(52), [119, 444, 744, 1210]],
  ["vertical", "a".repeat(80), [92, 416, 800, 1238]],
] as const)("sizes and places, in the %s frame, the title “%s”", (aspect, text, expected) => {
  const { titleFontSize, title, subtitle } = audiogramLayout(aspect, text);
  expect([titleFontSize, title.y, title.height, subtitle.y]).toEqual(expected);
});

it("gives every begun thirtieth of a second its frame", () => {
  const counts = [1, 1600, 1601, 48_000].map((frames) => audiogramFrameCount(frames, 48_000));
  expect(counts).toEqual([1, 1, 2, 30]);
  expect(() => audiogramFrameCount(0, 48_000)).toThrow("trim frame count is invalid");
});

it("takes for each bar the loudest peak that it touches, in any channel", () => {
  const left = { minimums: [-10, -20, 0, 0], maximums: [5, 5, 5, 5] };
  const right = { minimums: [0, 0, 0, -128], maximums: [0, 0, 40, 0] };
  const bars = (frameCount: number, start: number, end: number) =>
    bucketAudiogramPeaks([left, right], 256, frameCount, start, end, 2, 127);
  expect(bars(1000, 100, 900)).toEqual([20 / 127, 1]);
  expect(bars(1000, 600, 601)).toEqual([40 / 127, 40 / 127]);
  expect(() => bars(1000, 500, 500)).toThrow("input is invalid");
  expect(() => bars(1100, 0, 10)).toThrow("do not cover the complete source audio");
});

it.each([
  ["  one   line ", 100, ["one line"]],
  ["aaa bb ccc d", 100, ["aaa bb", "ccc d"]],
  ["aaaaaaaaa b c", 100, ["aaaaaaaaa", "b c"]],
  ["lo-fi-night-mix", 100, ["lo-fi-", "night-mix"]],
  ["夜の街を走るドライブ。", 100, ["夜の街を走る", "ドライブ。"]],
  ["", 100, []],
  // A word stays whole, unless that would make it tiny.
  ["thunderstorm", 83, ["thunderstorm"]],
  ["abcdefghijklmnopqrstuvwx", 100, ["abcdefgh", "ijklmnop", "qrstuvwx"]],
  // At full size this takes four lines, and the box has room for three.
  ["aaaaaa bbbbbb cccccc dddddd", 76, ["aaaaaa bbbbbb", "cccccc dddddd"]],
])("sets “%s” in letters of %d, in even lines", (text, size, lines) => {
  const measure = (line: string) => [...line].length * 100;
  const type = { largestSize: 100, lineHeight: 1.1 };
  expect(fittedLines(text, { width: 1000, height: 330 }, type, measure)).toEqual({ size, lines });
});
