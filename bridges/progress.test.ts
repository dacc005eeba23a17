import { expect, it } from "vitest";
import { isAudiogramExportProgress, isStorageRelocationProgress } from "./progress";

it.each([
  [{}, true],
  [{ completedBytes: 0, totalBytes: 0 }, true],
  [{ completedBytes: 3 }, false],
  [{ completedBytes: 0.5 }, false],
  [{ totalBytes: 2 ** 53 }, false],
  [{ phase: "render" }, false],
])("passes on a move's progress with %j: %s", (change, valid) => {
  const progress = { phase: "copying", completedBytes: 2, totalBytes: 2, ...change };
  expect(isStorageRelocationProgress(progress)).toBe(valid);
});

it.each([
  [{}, true],
  [{ totalFrames: 0 }, false],
  [{ completedFrames: 2 }, false],
])("passes on an audiogram's progress with %j: %s", (change, valid) => {
  const progress = { phase: "render", completedFrames: 0, totalFrames: 1, ...change };
  expect(isAudiogramExportProgress(progress)).toBe(valid);
});
