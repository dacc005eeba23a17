import { randomUUID } from "node:crypto";
import { isOneOf } from "../../shared/guards";
import { TERMINAL_RETRY_STATUSES } from "../../shared/inference";
import { assertMcpGenerationAllowed } from "../services/mcp-preferences";
import type { McpRequestIdentity } from "../services/mcp-request-deduplication";
import { queueFiniteWork, withFiniteAdmission } from "./admission";
import {
  prepareOutputPaths,
  regularFileExists,
  removePartial,
  stableAudioPathFromJob,
} from "./artifacts/generated-artifacts";
import { lyriaCredential } from "./cloud-generation";
import { requireAudioInputPath } from "./engine";
import { openEngine } from "./generate-service";
import { JobNotRetryableError, ProjectOwnedJobError } from "./inference-errors";
import type { InferenceJob, NewInferenceJob } from "./jobs/inference-job";
import { ownerReference } from "./jobs/job-owners";
import { awaitsArtifactRepair, insertInferenceJob, requireInferenceJob } from "./jobs/job-store";
import {
  requireInstalledModelRoot,
  resolveStableAudioTarget,
  targetJobFields,
} from "./local-models";
import { repairStableAudioArtifactFinalization } from "./recovery/artifact-repair";

export interface RetryOptions {
  allowProjectWorkflow?: boolean;
  mcpRequest?: McpRequestIdentity;
}

/**
 * Queues the same request, prepared prompt and seed included, as the next attempt. A job whose
 * audio is already in the library is completed in place instead.
 */
export function retryInferenceJobAsNew(
  jobId: string,
  { allowProjectWorkflow = false, mcpRequest }: RetryOptions = {},
): Promise<InferenceJob> {
  return withFiniteAdmission(async () => {
    const previous = await requireInferenceJob(jobId);
    const submissionSource = mcpRequest ? "mcp" : previous.submissionSource;
    if (submissionSource === "mcp") {
      if (previous.kind === "qwen") throw new Error("MCP cannot retry Qwen jobs");
      await assertMcpGenerationAllowed(previous.modelId, mcpRequest !== undefined);
    }
    if (previous.variationId && !allowProjectWorkflow) throw new ProjectOwnedJobError("retry");
    if (!isOneOf(previous.status, TERMINAL_RETRY_STATUSES)) throw new JobNotRetryableError();

    if (!mcpRequest && canBeRepaired(previous)) {
      return repairStableAudioArtifactFinalization(openEngine(), previous);
    }
    const attempt = { ...nextAttempt(previous), submissionSource, mcpRequest };
    await requireAudioInputPath(openEngine(), previous);
    return queueFiniteWork(previous.modelId, async () => {
      await removePartial(previous.tempOutputPath);
      return insertInferenceJob(attempt);
    });
  });
}

function canBeRepaired(job: InferenceJob) {
  return (
    awaitsArtifactRepair(job) && regularFileExists(stableAudioPathFromJob(job), "Audio output")
  );
}

/** Takes the model's folder and the provider's key as they are now. */
function nextAttempt(previous: InferenceJob): NewInferenceJob {
  const { modelId, projectKind } = previous;
  const job = {
    id: randomUUID(),
    modelId,
    retryOf: previous.id,
    attempt: previous.attempt + 1,
    ...ownerReference(projectKind, previous.variationId),
  };
  switch (previous.kind) {
    case "qwen": {
      const modelPath = requireInstalledModelRoot(modelId);
      return { ...job, kind: previous.kind, request: { ...previous.request, modelPath } };
    }
    case "stable-audio": {
      if (previous.executionBackend === "local") requireInstalledModelRoot(modelId);
      const target = resolveStableAudioTarget(modelId);
      return {
        ...job,
        kind: previous.kind,
        request: { ...previous.request, weightsPath: target.weightsPath },
        ...targetJobFields(target),
        ...prepareOutputPaths(projectKind, modelId, job.id),
      };
    }
    case "lyria":
      return {
        ...job,
        kind: previous.kind,
        request: previous.request,
        executionBackend: "gemini",
        providerModelId: modelId,
        providerKeyFingerprint: lyriaCredential().fingerprint,
        ...prepareOutputPaths(projectKind, modelId, job.id),
      };
  }
}
