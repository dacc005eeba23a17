export function median(values: readonly number[]): number {
  return values.toSorted((first, second) => first - second)[values.length >> 1] ?? Number.NaN;
}

export async function elapsedMs(work: () => unknown): Promise<number> {
  const startedAt = performance.now();
  await work();
  return performance.now() - startedAt;
}

/**
 * The median time of each contender. They take turns, after one round to warm up, so that a busy
 * machine slows all of them alike.
 */
export async function compare<Name extends string>(
  contenders: Record<Name, () => unknown>,
  rounds = 7,
): Promise<Record<Name, number>> {
  const entries = Object.entries<() => unknown>(contenders).map(([name, work]) => ({
    name,
    work,
    times: [] as number[],
  }));
  for (let round = 0; round <= rounds; round++) {
    for (const { work, times } of entries) times.push(await elapsedMs(work));
  }
  const medians = entries.map(({ name, times }) => [name, median(times.slice(1))]);
  return Object.fromEntries(medians);
}

export function printRatio(
  what: string,
  measured: number,
  baseline: number,
  atMost: number,
  unit = "ms",
) {
  const ratio = measured / baseline;
  const verdict = ratio <= atMost ? "within" : "OVER";
  const figures = `${measured.toFixed(2)} ${unit} against ${baseline.toFixed(2)} ${unit}`;
  console.info(`${what}: ${ratio.toFixed(2)} × (${figures}), ${verdict} the limit of ${atMost}`);
}
