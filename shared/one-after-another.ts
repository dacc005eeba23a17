/** A line of work: each step starts when the one before it has settled, well or badly. */
export function oneAfterAnother() {
  let tail: Promise<unknown> = Promise.resolve();
  return <Value>(step: () => Value | Promise<Value>): Promise<Value> => {
    const outcome = tail.then(step);
    tail = outcome.catch(() => {});
    return outcome;
  };
}
