import { isOneOf } from "./guards";

export const INSTRUMENT_IDS = ["jam", "collider", "vorel"] as const;
export type InstrumentId = (typeof INSTRUMENT_IDS)[number];

export function isInstrumentId(value: unknown): value is InstrumentId {
  return isOneOf(value, INSTRUMENT_IDS);
}
