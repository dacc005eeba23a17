import { expect, it } from "vitest";
import { formatBytes } from "./format-bytes";

it.each([
  [0, "0 B"],
  [1023, "1023 B"],
  [1535, "1 KB"],
  [1536, "2 KB"],
  [2 ** 20 - 1, "1024 KB"],
  [1.5 * 2 ** 20, "1.5 MB"],
  [9.96 * 2 ** 20, "10 MB"],
  [1.84e9, "1.71 GB"],
  [2 ** 50, "1024 TB"],
  [-1, "—"],
  [Number.NaN, "—"],
])("writes %d bytes as %s", (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text);
});
