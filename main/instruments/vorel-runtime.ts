import type { LiveModelId } from "../../shared/instruments/live-controls";
import type { VorelBankSlot } from "../../shared/instruments/vorel-banks";
import { MagentaLiveError } from "../inference/live/live-errors";
import type { HelperFile, LiveOperations } from "../inference/live/live-operations";
import { VorelError } from "./vorel-errors";

interface Target {
  sessionId: string;
  modelId: LiveModelId;
}

/** How banks and actions reach the live session. Each completes when the helper has finished. */
export interface VorelRuntimeAdapter {
  saveBank(request: Target & { bankIndex: VorelBankSlot; destinationPath: string }): Promise<void>;
  loadBank(request: Target & { bankIndex: VorelBankSlot; source: HelperFile }): Promise<void>;
  factoryReset(request: Target): Promise<void>;
  prefill(request: Target & { source: HelperFile }): Promise<void>;
}

let installed: VorelRuntimeAdapter | undefined;

export function registerVorelRuntimeAdapter(adapter: VorelRuntimeAdapter) {
  installed = adapter;
}

export function getVorelRuntimeAdapter(): VorelRuntimeAdapter {
  if (installed) return installed;
  throw new VorelError(503, "The Vorel live runtime is unavailable", "runtime_unavailable");
}

export function vorelLiveRuntimeAdapter(live: LiveOperations): VorelRuntimeAdapter {
  return {
    saveBank: ({ sessionId, modelId, bankIndex, destinationPath }) =>
      forwardRuntimeResult(
        live.saveLiveInferenceVorelBank(sessionId, modelId, bankIndex, destinationPath),
      ),
    loadBank: ({ sessionId, modelId, bankIndex, source }) =>
      forwardRuntimeResult(live.loadLiveInferenceVorelBank(sessionId, modelId, bankIndex, source)),
    factoryReset: ({ sessionId, modelId }) =>
      forwardRuntimeResult(live.factoryResetLiveInferenceVorel(sessionId, modelId)),
    prefill: ({ sessionId, modelId, source }) =>
      forwardRuntimeResult(live.prefillLiveInferenceVorel(sessionId, modelId, source)),
  };
}

async function forwardRuntimeResult(operation: Promise<unknown>) {
  try {
    await operation;
  } catch (error) {
    throw error instanceof MagentaLiveError
      ? new VorelError(error.status, error.message, error.code)
      : error;
  }
}
