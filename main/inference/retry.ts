/*
 * Decides what a retry of an ended job costs and carries it out. After the checks on source, owner
 * and status it tries the cheapest way first: paid audio on disk is finalized, then a local WAV
 * file without its peaks is repaired, and both keep the job's id. Failing these, `nextAttempt`
 * builds a new row from the old one, which either takes over a request still waiting at the
 * provider or generates afresh. The order of these steps matters, because a later one can repeat
 * work that an earlier one would have saved.
 */
import { randomUUID } from "node:crypto";
import { isOneOf } from "../../shared/guards";
import { TERMINAL_RETRY_STATUSES } from "../../shared/inference";
import { isDiskFull } from "../frame/storage-errors";
import { assertMcpGenerationAllowed } from "../services/mcp-preferences";
import type { McpRequestIdentity } from "../services/mcp-request-deduplication";
import { queueFiniteWork, withFiniteAdmission } from "./admission";
import {
  liesInAbandonedLibrary,
  prepareOutputPaths,
  regularFileExists,
  removePartial,
  removeReceivedLyria,
  stableAudioPathFromJob,
} from "./artifacts/generated-artifacts";
import { lyriaJobFields } from "./cloud-generation";
import { type Engine, requireAudioInputPath } from "./engine";
import { executorOf } from "./execution/executors";
import { openEngine } from "./generate-service";
import {
  InsufficientDiskSpaceError,
  JobNotRetryableError,
  ProjectOwnedJobError,
} from "./inference-errors";
import type { InferenceJob, NewInferenceJob } from "./jobs/inference-job";
import { ownerReference } from "./jobs/job-owners";
import {
  awaitsArtifactRepair,
  insertInferenceJob,
  requireInferenceJob,
  updateInferenceJob,
} from "./jobs/job-store";
import {
  requireInstalledModelRoot,
  resolveStableAudioTarget,
  targetJobFields,
} from "./local-models";
import { repairStableAudioArtifactFinalization } from "./recovery/artifact-repair";
import { hasPaidAudioOnDisk, waitingRequestOf } from "./recovery/paid-audio";

interface RetryOptions {
  allowProjectWorkflow?: boolean;
  mcpRequest?: McpRequestIdentity;
}

/**
 * Queues the same request, prepared prompt and seed included, as the next attempt. A job whose
 * audio is already in the library is completed in place instead, and a result that still waits at
 * its provider is only fetched: nothing is paid for twice.
 */
export function retryInferenceJobAsNew(
  jobId: string,
  { allowProjectWorkflow = false, mcpRequest }: RetryOptions = {},
): Promise<InferenceJob> {
  return withFiniteAdmission(async () => {
    const previous = await requireInferenceJob(jobId);
    // A job that came by MCP stays one when the user retries it in the app, so the MCP rules below
    // hold for it too. The second argument of the check tells the two cases apart.
    const submissionSource = mcpRequest ? "mcp" : previous.submissionSource;
    if (submissionSource === "mcp") {
      if (previous.kind === "qwen") throw new Error("MCP cannot retry Qwen jobs");
      await assertMcpGenerationAllowed(previous.modelId, mcpRequest !== undefined);
    }
    if (previous.variationId && !allowProjectWorkflow) throw new ProjectOwnedJobError("retry");
    if (!isOneOf(previous.status, TERMINAL_RETRY_STATUSES)) throw new JobNotRetryableError();

    const engine = openEngine();
    // Comes before the other ways and holds for MCP callers as well, since a new attempt would be
    // billed again.
    if (hasPaidAudioOnDisk(previous)) return completePaidAudio(engine, previous, mcpRequest);
    // An MCP caller gets a new job instead, because its request identity is stored with the row
    // that is inserted.
    if (!mcpRequest && canBeRepaired(previous)) {
      return repairStableAudioArtifactFinalization(engine, previous);
    }
    // Built before anything is queued: a model that is no longer installed ends the retry here,
    // and the key fingerprint is needed for the next step.
    const attempt = { ...nextAttempt(previous), submissionSource, mcpRequest };
    const waitingRequest = await waitingRequestOf(engine, previous, attempt.providerKeyFingerprint);
    // The source sound matters only if something is to be generated. A result that merely has to
    // be fetched can do without it.
    if (!waitingRequest) await requireAudioInputPath(engine, previous);
    return queueFiniteWork(previous.modelId, async () => {
      await removePartial(previous.tempOutputPath);
      // `waitingRequest` is spread last, so its fields win over those of the fresh attempt.
      const job = await insertInferenceJob({ ...attempt, ...waitingRequest });
      // Only after the new row stands. If the insertion fails, the answer already received is
      // still there for another try.
      await removeReceivedLyria(previous);
      return job;
    });
  }).catch((error: unknown) => {
    // A repair is tried however little room there is, since it needs next to none.
    throw isDiskFull(error) ? new InsufficientDiskSpaceError(0) : error;
  });
}

/**
 * Puts the row into the state of a failed finalization and hands the job to the repair for its
 * kind. `onlyIfStatuses` ties the update to the status read before, so that a job which has moved
 * on meanwhile isn't overwritten.
 */
async function completePaidAudio(engine: Engine, job: InferenceJob, mcp?: McpRequestIdentity) {
  // Whatever has ended the job, all that it lacks now is its finalization.
  await updateInferenceJob(job.id, {
    status: "interrupted",
    errorCode: "artifact_finalization_failed",
    onlyIfStatuses: [job.status],
  });
  if (job.kind !== "lyria") return repairStableAudioArtifactFinalization(engine, job, mcp);
  return (await import("./cloud/lyria-result")).repairLyriaResult(engine, job, mcp);
}

/**
 * Billed jobs are left out here because `completePaidAudio` deals with them. The row is asked
 * first and the disk last: a row that awaits repair is of no use once its WAV file is gone.
 */
function canBeRepaired(job: InferenceJob) {
  if (executorOf(job).isBilled || !awaitsArtifactRepair(job) || liesInAbandonedLibrary(job)) {
    return false;
  }
  return regularFileExists(stableAudioPathFromJob(job), "Audio output");
}

/** Takes the model's folder and the provider's key as they are now. */
function nextAttempt(previous: InferenceJob): NewInferenceJob {
  const { modelId, projectKind } = previous;
  // The id is drawn here because the output paths are made from it. The count goes up by one, so a
  // retry of attempt 1 is attempt 2.
  const job = {
    id: randomUUID(),
    modelId,
    retryOf: previous.id,
    attempt: previous.attempt + 1,
    ...ownerReference(projectKind, previous.variationId),
  };
  // There is no default case, so the compiler objects when a new kind of job has no branch here.
  switch (previous.kind) {
    case "qwen": {
      const modelPath = requireInstalledModelRoot(modelId);
      return { ...job, kind: previous.kind, request: { ...previous.request, modelPath } };
    }
    case "stable-audio": {
      // Only a job that ran locally insists on the installed folder. The backend of the new
      // attempt comes from the target, not from the previous job.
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
    // The request carries no local path, so it's taken over whole. Just the provider's fields and
    // the output paths are new.
    case "lyria":
      return {
        ...job,
        kind: previous.kind,
        request: previous.request,
        ...lyriaJobFields(modelId),
        ...prepareOutputPaths(projectKind, modelId, job.id),
      };
  }
}
