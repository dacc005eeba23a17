import type { LiveModelId } from "./live-controls";

/** The user counts them from 1. */
export const BANK_SLOTS = [0, 1, 2] as const;
export type VorelBankSlot = (typeof BANK_SLOTS)[number];

export interface VorelBankView {
  slot: VorelBankSlot;
  occupied: boolean;
  /** A file is there, but can't be loaded. */
  invalid: boolean;
  byteSize: number | null;
  updatedAt: string | null;
}

export interface VorelBankList {
  modelId: LiveModelId;
  banks: VorelBankView[];
}

export interface VorelBankActionResult {
  modelId: LiveModelId;
  bank: VorelBankView;
  action: "saved" | "loaded";
}

export interface VorelResetResult {
  modelId: LiveModelId;
  resetTarget: "factory" | "prefill";
}
