/** A sum or a difference of times can fall a hair short of the tenth that it means. */
const ROUNDING_SLACK = 1e-6;

/** "1:05", or "1:05.4" with tenths. */
export function formatPlaybackTime(seconds: number, tenths = false) {
  const allTenths = Math.floor(Math.max(0, seconds) * 10 + ROUNDING_SLACK);
  const whole = Math.floor(allTenths / 10);
  const clock = `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, "0")}`;
  return tenths ? `${clock}.${allTenths % 10}` : clock;
}
