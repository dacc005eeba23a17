import { isOneOf } from "./guards";

export const INSTRUMENT_IDS = ["jam", "collider", "vorel"] as const;
export type InstrumentId = (typeof INSTRUMENT_IDS)[number];

export function isInstrumentId(value: unknown): value is InstrumentId {
  return isOneOf(value, INSTRUMENT_IDS);
}

export const INSTRUMENT_WINDOW_TITLES = {
  jam: "Jam",
  collider: "Collider",
  vorel: "Vorel",
} as const satisfies Record<InstrumentId, string>;
