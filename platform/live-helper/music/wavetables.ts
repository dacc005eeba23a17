import { sine } from "../../synthesis/signal";

export const SAMPLE_RATE_HZ = 48_000;
export const TABLE_SIZE = 2048;

/** How strong each harmonic is, from the first on. */
const WAVES = {
  sine: (n: number) => (n === 1 ? 1 : 0),
  warm: (n: number) => 1 / n ** 2,
  string: (n: number) => Math.abs(Math.sin(n * 0.6)) / n ** 1.3,
  saw: (n: number) => 1 / n,
  square: (n: number) => (n % 2) / n,
  reed: (n: number) => (n % 2 ? 1 : 0.25) / n ** 1.6,
  organ: (n: number) => [1, 0.7, 0.45, 0.4, 0, 0.22, 0, 0.16][n - 1] ?? 0,
};
export type Wave = keyof typeof WAVES;

const MAX_HARMONICS = 64;
const HIGHEST_PARTIAL_HZ = 16_000;

export const SINE_TABLE = Float32Array.from({ length: TABLE_SIZE + 1 }, (_, index) =>
  sine(index / TABLE_SIZE),
);

const tables = new Map<string, Float32Array>();

/** One cycle and its first sample again, without the harmonics that would alias at this pitch. */
export function wavetable(wave: Wave, hz: number): Float32Array {
  const room = Math.max(1, HIGHEST_PARTIAL_HZ / hz);
  const harmonics = Math.min(MAX_HARMONICS, 2 ** Math.floor(Math.log2(room)));
  const key = `${wave} ${harmonics}`;
  const table = tables.get(key) ?? buildTable(WAVES[wave], harmonics);
  tables.set(key, table);
  return table;
}

/** All tables are equally loud. */
function buildTable(strengthOf: (harmonic: number) => number, harmonics: number) {
  const strengths = Array.from({ length: harmonics }, (_, index) => strengthOf(index + 1));
  const scale = 1 / Math.hypot(...strengths);
  const table = new Float32Array(TABLE_SIZE + 1);
  for (const [below, strength] of strengths.entries()) {
    for (let index = 0; strength > 0 && index <= TABLE_SIZE; index++) {
      const partial = SINE_TABLE[(index * (below + 1)) % TABLE_SIZE] as number;
      table[index] = (table[index] as number) + partial * strength * scale;
    }
  }
  return table;
}
