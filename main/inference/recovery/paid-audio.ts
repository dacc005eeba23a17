import { isOneOf } from "../../../shared/guards";
import {
  libraryPathFromStored,
  liesInAbandonedLibrary,
  lyriaReceivedPaths,
  partialPathForAudio,
  regularFileExists,
  removePartial,
  stableAudioPathFromJob,
} from "../artifacts/generated-artifacts";
import { measureIfWhole } from "../artifacts/published-audio";
import { moveIntoLibrary } from "../artifacts/publishing";
import type { Engine } from "../engine";
import { executorOf } from "../execution/executors";
import type { InferenceJob } from "../jobs/inference-job";
import { getInferenceJob } from "../jobs/job-store";

// What a cloud job that has ended badly may still have of the audio that the user has paid for.

/** Whether it can be completed without a request. Fails when the disk can't tell. */
export function hasPaidAudioOnDisk(job: InferenceJob) {
  if (!executorOf(job).isBilled || !job.outputPath || liesInAbandonedLibrary(job)) return false;
  const outputPath = stableAudioPathFromJob(job);
  if (regularFileExists(outputPath, "Audio output") && measureIfWhole(outputPath)) return true;
  if (job.kind !== "lyria") return measureIfWhole(partialPathForAudio(outputPath)) !== null;
  return job.errorCode !== "gemini_invalid_response" && hasReceivedLyria(outputPath);
}

export function hasReceivedLyria(outputPath: string) {
  return regularFileExists(lyriaReceivedPaths(outputPath).received, "Received audio");
}

/** A download that reads as a WAV is complete. The sidecar's partial file gives no such promise. */
export async function publishRecoverableCloudPartial(job: InferenceJob, outputPath: string) {
  if (!executorOf(job).isBilled || !job.tempOutputPath) return null;
  const partialPath = libraryPathFromStored(job.tempOutputPath);
  if (partialPath !== partialPathForAudio(outputPath)) {
    throw new Error("Stored Cloud partial does not match its job");
  }
  const metadata = measureIfWhole(partialPath);
  if (!metadata) return null;
  await removePartial(outputPath);
  await moveIntoLibrary(partialPath, outputPath);
  return metadata;
}

/** The request whose result still waits at Stability, and which the key stored now can fetch. */
export async function waitingRequestOf(
  engine: Engine,
  job: InferenceJob,
  keyFingerprint?: string | null,
) {
  const { providerRequestId, providerSubmittedAt } = job;
  const ageMs = Date.now() - Date.parse(providerSubmittedAt ?? "");
  const isWaiting =
    ageMs < engine.timing.stabilityResultLifetimeMs &&
    job.providerKeyFingerprint === keyFingerprint &&
    (isOneOf(job.errorCode, NO_FAULT_OF_THE_RESULT) || (await mayHaveBeenProxysPage(job)));
  return isWaiting ? { providerRequestId, providerSubmittedAt } : null;
}

/** What came as no audio. If the next fetch brings none either, it is the result itself. */
async function mayHaveBeenProxysPage({ errorCode, providerRequestId, retryOf }: InferenceJob) {
  if (errorCode !== "invalid_audio_output") return false;
  const earlier = retryOf && (await getInferenceJob(retryOf));
  if (!earlier || earlier.errorCode !== errorCode) return true;
  return earlier.providerRequestId !== providerRequestId;
}

const NO_FAULT_OF_THE_RESULT = [
  "stability_key_missing",
  "stability_key_changed",
  "stability_auth",
  "stability_unavailable",
  "artifact_finalization_failed",
];
