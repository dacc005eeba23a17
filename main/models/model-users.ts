import {
  hasFiniteInferenceAdmissions,
  isLiveInferenceReserved,
} from "../inference/inference-lease";
import { hasAnyNonterminalInferenceJob } from "../inference/job-store";
import { stopSidecar } from "../inference/sidecar/sidecar-manager";

/** Whoever may have model files open. They are asked before such files are replaced or moved. */
export interface ModelUsers {
  isLive(): boolean;
  /** A generation is being submitted, waits or runs. */
  isGenerating(): Promise<boolean>;
  stopSidecar(): Promise<void>;
}

export const modelUsers: ModelUsers = {
  isLive: () => isLiveInferenceReserved(),
  isGenerating: async () => hasFiniteInferenceAdmissions() || hasAnyNonterminalInferenceJob(),
  stopSidecar: () => stopSidecar(),
};
