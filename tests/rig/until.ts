import { setTimeout as delay } from "node:timers/promises";

type Nothing = undefined | null | false;

/** Asks again and again until there is an answer. */
export async function until<Value>(
  what: string,
  look: () => Value | Nothing | Promise<Value | Nothing>,
  timeoutMs = 60_000,
): Promise<Value> {
  const deadline = Date.now() + timeoutMs;
  for (;;) {
    const value = await look();
    if (value !== undefined && value !== null && value !== false) return value;
    if (Date.now() > deadline) throw new Error(`Waited in vain for ${what}.`);
    await delay(25);
  }
}
