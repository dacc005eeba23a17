import { getInferenceQueueStatus } from "../inference/generate-service";
import {
  hasFiniteInferenceAdmissions,
  isLiveInferenceReserved,
} from "../inference/inference-lease";
import { hasAnyNonterminalInferenceJob } from "../inference/job-store";
import { stopSidecar } from "../inference/sidecar/supervisor";

/** Whoever may have model files open. They are asked before such files are replaced or moved. */
export interface ModelUsers {
  isLive(): boolean;
  /** A generation is being submitted or runs. */
  isGenerating(): boolean;
  /** The same, or a job waits its turn. */
  hasUnfinishedJobs(): Promise<boolean>;
  stopSidecar(): Promise<void>;
}

export const modelUsers: ModelUsers = {
  isLive: () => isLiveInferenceReserved(),
  isGenerating: () =>
    hasFiniteInferenceAdmissions() || getInferenceQueueStatus().activeJobId !== null,
  hasUnfinishedJobs: async () => hasFiniteInferenceAdmissions() || hasAnyNonterminalInferenceJob(),
  stopSidecar: () => stopSidecar(),
};
