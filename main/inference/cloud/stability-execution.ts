import { setTimeout as delay } from "node:timers/promises";
import { errorMessage } from "../../../shared/errors";
import { reportDiagnosticError } from "../../frame/diagnostics";
import { isDiskFull } from "../../frame/storage-errors";
import { isLibraryWritable } from "../../library/library-availability";
import { McpAccessError } from "../../services/mcp-preferences";
import {
  libraryPathFromStored,
  prepareOutputFolder,
  removeJobFiles,
  removePartial,
} from "../artifacts/generated-artifacts";
import {
  ArtifactFinalizationError,
  awaitingRepair,
  wasReadAsMalformed,
} from "../artifacts/published-audio";
import { completeStableAudioJob } from "../artifacts/publishing";
import { cloudCredential } from "../cloud-generation";
import { type ActiveJob, type Engine, type NextStep, requireAudioInputPath } from "../engine";
import { DurableFinalizationError, untilItSucceeds } from "../execution/terminal-writes";
import { CloudCredentialError, StabilityApiError } from "../inference-errors";
import type { InferenceJob, InferenceJobOf } from "../jobs/inference-job";
import { IN_FLIGHT, updateInferenceJob } from "../jobs/job-store";
import { criticalFreeBytes } from "../queue/free-space";
import {
  assertMayBeBilled,
  endAfterFailure,
  failureWithCode,
  libraryTroubleAnnouncer,
} from "./cloud-jobs";
import {
  ambiguous,
  type DownloadedAudio,
  pollStabilityResult,
  submitStabilityGeneration,
} from "./stability-cloud";
import { prepareStabilityAudioInput } from "./stability-upload";

/** Submits the job, unless Stability has accepted it before, and publishes the audio. */
export async function executeCloudInferenceJob(
  engine: Engine,
  job: InferenceJob,
  active: ActiveJob,
): Promise<NextStep> {
  let isDownloaded = false;
  try {
    if (job.kind !== "stable-audio") throw new Error(`Stability runs no ${job.kind} job`);
    const { bytes } = await obtainAudio({ engine, job, active, apiKey: keyOf(job) });
    isDownloaded = true;
    const report = { outputPath: job.tempOutputPath, bytes, seed: job.request.seed };
    await completeStableAudioJob(engine, job, report);
    return "continue";
  } catch (error) {
    return endAfterFailure(engine, active, error, () =>
      isDownloaded ? settleFailedPublishing(job, error) : describeFailedRequest(error),
    );
  }
}

interface Run {
  engine: Engine;
  job: InferenceJobOf<"stable-audio">;
  active: ActiveJob;
  apiKey: string;
}

interface AcceptedRequest {
  status: "accepted";
  requestId: string;
  submittedAt: string;
}

const ACCEPTED_PROGRESS = 0.05;
const WAVE_BYTES_PER_SECOND = 44_100 * 4;

function keyOf({ providerKeyFingerprint }: InferenceJob) {
  const { apiKey, fingerprint } = cloudCredential();
  if (providerKeyFingerprint === fingerprint) return apiKey;
  const message = "The Stability API key changed after this job was queued.";
  throw new CloudCredentialError("stability_key_changed", message);
}

async function obtainAudio(run: Run): Promise<DownloadedAudio> {
  const { providerRequestId } = run.job;
  const outcome = providerRequestId ? await resume(run, providerRequestId) : await submit(run);
  return outcome.status === "completed" ? outcome : pollUntilDownloaded(run, outcome);
}

async function resume({ job }: Run, requestId: string): Promise<AcceptedRequest> {
  const progress = Math.max(job.progress, ACCEPTED_PROGRESS);
  await updateInferenceJob(job.id, { status: "running", progress, onlyIfStatuses: IN_FLIGHT });
  return { status: "accepted", requestId, submittedAt: job.providerSubmittedAt ?? job.createdAt };
}

async function submit(run: Run) {
  const { engine, job, active } = run;
  const partialPath = await clearedPartialPath(job);
  const sourcePath = await requireAudioInputPath(engine, job);
  const source = sourcePath === null ? null : await prepareStabilityAudioInput(sourcePath);
  try {
    await assertMayBeBilled(job);
    // No money is spent on an answer that nobody would wait for.
    if (!engine.acceptingJobs) active.abort.abort();
    active.abort.signal.throwIfAborted();

    const submission = sendAndSave(run, source?.path ?? null, partialPath);
    active.submission = submission;
    return await submission;
  } finally {
    await source
      ?.cleanup()
      .catch((error) => reportDiagnosticError("Removing temporary Stability upload", error));
  }
}

async function sendAndSave(run: Run, audioInputPath: string | null, partialPath: string) {
  const { engine, job, active, apiKey } = run;
  const request = { ...job.request, audioInputPath };
  const answer = await submitStabilityGeneration(apiKey, request, partialPath, active.abort.signal);
  if (answer.status === "completed") return answer;

  const accepted: AcceptedRequest = { ...answer, submittedAt: new Date().toISOString() };
  if (await persistCloudSubmission(engine, job.id, accepted)) return accepted;
  throw ambiguous("The accepted Stability request identifier was not persisted.", 503);
}

/** From here on the request survives a quit and a crash. */
async function persistCloudSubmission(engine: Engine, jobId: string, request: AcceptedRequest) {
  const save = () =>
    updateInferenceJob(jobId, {
      status: "running",
      progress: ACCEPTED_PROGRESS,
      providerRequestId: request.requestId,
      providerSubmittedAt: request.submittedAt,
      onlyIfStatuses: IN_FLIGHT,
    });
  try {
    return (await untilItSucceeds(engine, "Persisting accepted Stability request", save)) !== null;
  } catch (error) {
    if (!(error instanceof DurableFinalizationError)) return false;
    const message = `The accepted Stability request could not be saved (diagnostic ${error.diagnosticId}).`;
    throw ambiguous(message, 503);
  }
}

/** Sits out a lost connection, a busy provider, and a drive that is full or away. */
async function pollUntilDownloaded(run: Run, { requestId, submittedAt }: AcceptedRequest) {
  const { job, apiKey } = run;
  const { stabilityPollIntervalMs, stabilityResultLifetimeMs } = run.engine.timing;
  const { signal } = run.active.abort;
  const announce = libraryTroubleAnnouncer("Stability keeps the audio for 24 hours.");
  while (Date.now() < Date.parse(submittedAt) + stabilityResultLifetimeMs) {
    try {
      const partialPath = await clearedPartialPath(job);
      assertRoomForAudio(run);
      const answer = await pollStabilityResult(apiKey, requestId, partialPath, signal);
      if (answer.status === "completed") return answer;
    } catch (error) {
      const willPass =
        error instanceof StabilityApiError
          ? error.retryable
          : isDiskFull(error) || !isLibraryWritable();
      if (!willPass) throw error;
      await announce(error);
    }
    await delay(stabilityPollIntervalMs, undefined, { signal });
  }
  const message = "The hosted result expired before it could be downloaded.";
  throw new StabilityApiError("stability_result_expired", message, 404);
}

async function clearedPartialPath(job: InferenceJob) {
  if (!job.tempOutputPath) throw new Error("Cloud Stable Audio job has no temporary output path");
  const path = libraryPathFromStored(job.tempOutputPath);
  prepareOutputFolder(job);
  await removePartial(path);
  return path;
}

/** On a full disk, every poll would otherwise download the whole result again. */
function assertRoomForAudio({ engine, job }: Run) {
  const freeBytes = criticalFreeBytes(engine, "dispatching");
  if (freeBytes === null || freeBytes > job.request.seconds * WAVE_BYTES_PER_SECOND) return;
  throw Object.assign(new Error("No room for the hosted result"), { code: "ENOSPC" });
}

function describeFailedRequest(error: unknown) {
  const isRefusal =
    error instanceof StabilityApiError ||
    error instanceof CloudCredentialError ||
    error instanceof McpAccessError;
  if (isRefusal && error.code) return failureWithCode(error.code, error.message);
  reportDiagnosticError("Running Stability job", error);
  return failureWithCode("stability_unavailable", errorMessage(error));
}

/** The audio is paid for. Unless it is no audio, a retry or the next start publishes it. */
async function settleFailedPublishing(job: InferenceJob, error: unknown) {
  if (error instanceof ArtifactFinalizationError) return error.jobFailure;
  if (wasReadAsMalformed(error)) {
    await removeJobFiles(job);
    return failureWithCode("invalid_audio_output", errorMessage(error));
  }
  reportDiagnosticError("Publishing Stability audio", error);
  return awaitingRepair(errorMessage(error), error);
}
