import { appendFileSync } from "node:fs";

/** A row of the table that `npm run bench` ends in. Every goal is reported through this module. */
export interface Result {
  what: string;
  figure: string;
  goal: string;
  verdict: "holds" | "MISSED" | "FAILED";
}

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
  const figures = `${measured.toFixed(2)} ${unit} against ${baseline.toFixed(2)} ${unit}`;
  const ratio = measured / baseline;
  report(`${what} (${figures})`, ratio, `${ratio.toFixed(2)} ×`, atMost);
}

export function printCount(what: string, count: number, atMost: number) {
  report(what, count, String(count), atMost);
}

/** A figure that is no number misses its goal. */
function report(what: string, value: number, figure: string, atMost: number) {
  const verdict = value <= atMost ? "holds" : "MISSED";
  const result: Result = { what, figure, goal: `≤ ${atMost}`, verdict };
  console.info(`${what}: ${figure}, goal ${result.goal}, ${verdict}`);
  const resultsPath = process.env.TOLMIRA_BENCH_RESULTS;
  if (resultsPath) appendFileSync(resultsPath, `${JSON.stringify(result)}\n`);
}
