import { expect, it } from "vitest";
import { formatPlaybackClock } from "./playback-clock";

it.each([
  [Number.NaN, "0:00:00"],
  [-3, "0:00:00"],
  [(29 * 480) / 48_000, "0:00:29"],
  [59.999, "0:59:99"],
  [75.5, "1:15:50"],
  [3725.019, "62:05:01"],
])("shows %d seconds as %s", (seconds, text) => {
  expect(formatPlaybackClock(seconds)).toBe(text);
});
