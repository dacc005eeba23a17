import { createHash } from "node:crypto";

export interface Random {
  between(min: number, max: number): number;
  chance(probability: number): boolean;
  pick<Item>(items: readonly Item[]): Item;
  /** White noise, from -1 to 1. */
  noise(): number;
  /** A 32-bit integer from which `randomFromState` goes on with the same draws. */
  state(): number;
}

export function seededRandom(seed: string): Random {
  return randomFromState(createHash("sha256").update(seed).digest().readInt32LE());
}

export function randomFromState(start: number): Random {
  let state = start | 0 || 1;
  const noise = () => {
    state ^= state << 13;
    state ^= state >>> 17;
    state ^= state << 5;
    return state / 2 ** 31;
  };
  const between = (min: number, max: number) => min + ((noise() + 1) / 2) * (max - min);
  return {
    noise,
    between,
    chance: (probability) => between(0, 1) < probability,
    pick: (items) => items[Math.floor(between(0, items.length))] as (typeof items)[number],
    state: () => state,
  };
}
