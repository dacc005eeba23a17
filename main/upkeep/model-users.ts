import { getInferenceQueueStatus } from "../inference/generate-service";
import {
  hasFiniteInferenceAdmissions,
  isLiveInferenceReserved,
} from "../inference/inference-lease";
import { hasAnyNonterminalInferenceJob } from "../inference/jobs/job-store";
import { stopSidecar } from "../inference/sidecar/supervisor";
import type { ModelUsers } from "../models/model-users";

export const modelUsers: ModelUsers = {
  isLive: () => isLiveInferenceReserved(),
  isGenerating: () =>
    hasFiniteInferenceAdmissions() || getInferenceQueueStatus().activeJobId !== null,
  hasUnfinishedJobs: async () => hasFiniteInferenceAdmissions() || hasAnyNonterminalInferenceJob(),
  stopSidecar: () => stopSidecar(),
};
