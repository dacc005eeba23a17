import { InvalidRequestError } from "./errors";

/**
 * Chromatic from C, major before minor, spelled with the Unicode flat and sharp signs.
 * Seeded picks choose from this list by index: never sort or regroup it.
 */
export const MUSICAL_KEYS = [
  "C major",
  "C minor",
  "D♭ major",
  "C♯ minor",
  "D major",
  "D minor",
  "E♭ major",
  "E♭ minor",
  "E major",
  "E minor",
  "F major",
  "F minor",
  "F♯ major",
  "F♯ minor",
  "G major",
  "G minor",
  "A♭ major",
  "G♯ minor",
  "A major",
  "A minor",
  "B♭ major",
  "B♭ minor",
  "B major",
  "B minor",
] as const;

export type MusicalKey = (typeof MUSICAL_KEYS)[number];

/** "surprise" leaves the key to a seeded pick. */
export type MusicalKeyChoice = MusicalKey | "surprise";

const KEYS: ReadonlySet<unknown> = new Set(MUSICAL_KEYS);

export function isMusicalKey(value: unknown): value is MusicalKey {
  return KEYS.has(value);
}

/** With `nullable`, null passes. An absent value never does. */
export function musicalKey(value: unknown, options?: { nullable?: false }): MusicalKey;
export function musicalKey(value: unknown, options: { nullable: boolean }): MusicalKey | null;
export function musicalKey(value: unknown, { nullable = false } = {}): MusicalKey | null {
  if (isMusicalKey(value) || (nullable && value === null)) return value;
  throw new InvalidRequestError(
    `musicalKey must be ${nullable ? "null or " : ""}a supported musical key`,
  );
}

export function musicalKeyChoice(value: unknown): MusicalKeyChoice {
  if (value === "surprise" || isMusicalKey(value)) return value;
  throw new InvalidRequestError("musicalKey must be surprise or a supported musical key");
}

/** Appends the key unless the prompt names it already. Pages strip this very suffix again. */
export function promptWithMusicalKey(prompt: string, key: MusicalKey | null): string {
  if (key === null) return prompt;
  // No key holds a character that means anything in a pattern.
  const namesKey = new RegExp(`Musical Key:\\s*${key}`, "iu").test(prompt);
  return namesKey ? prompt : `${prompt}, Musical Key: ${key}`;
}
