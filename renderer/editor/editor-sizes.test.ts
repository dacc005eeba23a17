import { expect, it } from "vitest";
import { editorZoomLayout, fitSamplesPerPixel } from "./editor-sizes";

it("lays zoom levels from the peaks' own to the whole length in a pixel, with the fit among them", () => {
  const { samplesPerPixel, zoomLevels = [] } = editorZoomLayout(48_000, 500, 64) ?? {};
  expect(samplesPerPixel).toBe(97);
  expect(zoomLevels.slice(0, 8)).toEqual([64, 80, 97, 100, 125, 156, 195, 244]);
  expect([zoomLevels.length, zoomLevels.at(-1)]).toEqual([32, 48_000]);
  expect(fitSamplesPerPixel(48_000, 400, zoomLevels)).toBe(125);
  expect(editorZoomLayout(20, 500, 1)?.zoomLevels).toEqual([1, 2, 3, 4, 5, 6, 8, 10, 13, 16, 20]);
  expect(editorZoomLayout(10, 500, 64)?.zoomLevels).toEqual([64]);
});

it.each([
  [48_000, 2, 64],
  [0, 500, 64],
  [48_000, 500, 0],
])("has no layout for %d samples in %d pixels from level %d", (length, width, minimum) => {
  expect(editorZoomLayout(length, width, minimum)).toBeNull();
});
