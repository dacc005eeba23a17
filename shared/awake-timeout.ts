const TICK_MS = 250;

/**
 * Like `setTimeout`, but time in which the process stood still doesn't count: after a sleep or a
 * stop, a plain timer fires before the answer that has long been waiting is read. Gives the
 * function that calls it off.
 */
export function setAwakeTimeout(onTimeout: () => void, limitMs: number) {
  let awakeMs = 0;
  const timer = setInterval(() => {
    awakeMs += TICK_MS;
    if (awakeMs < limitMs) return;
    clearInterval(timer);
    onTimeout();
  }, TICK_MS);
  return () => clearInterval(timer);
}
