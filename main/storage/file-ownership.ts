import type { BigIntStats, Stats } from "node:fs";

export function isOwn(stats: Stats | BigIntStats): boolean {
  return Number(stats.uid) === process.getuid?.();
}

/** The user's own, and closed to everybody else. */
export function isPrivate(stats: Stats | BigIntStats): boolean {
  return isOwn(stats) && (Number(stats.mode) & 0o077) === 0;
}
