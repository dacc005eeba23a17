/** 29 steps of 10 ms fall a hair short of the 0.29 seconds that they mean. */
const ROUNDING_SLACK = 1e-6;

/** Minutes, seconds and hundredths: "1:15:50". The minutes never wrap. */
export function formatPlaybackClock(seconds: number) {
  const hundredths = Number.isFinite(seconds)
    ? Math.floor(Math.max(0, seconds) * 100 + ROUNDING_SLACK)
    : 0;
  const twoDigits = (value: number) => String(value).padStart(2, "0");
  const wholeSeconds = Math.floor(hundredths / 100);
  return `${Math.floor(wholeSeconds / 60)}:${twoDigits(wholeSeconds % 60)}:${twoDigits(hundredths % 100)}`;
}
