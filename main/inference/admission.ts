import { cloudProviderForModel } from "../../shared/cloud-generation";
import { isLibraryRelocationActive, LibraryRelocatingError } from "../library/relocation-guard";
import { executorOf } from "./execution/executors";
import { openEngine, recoverInferenceQueue, schedulePump } from "./generate-service";
import {
  InferenceServiceUnavailableError,
  InsufficientDiskSpaceError,
  LiveInferenceBusyError,
} from "./inference-errors";
import {
  isLiveInferenceReserved,
  releaseFiniteInferenceAdmission,
  reserveFiniteInferenceAdmission,
} from "./inference-lease";
import { ensureLibraryIsWritable } from "./library-gate";
import { criticalFreeBytes } from "./queue/free-space";

/** The door through which all new work enters: `insert` stores its jobs once they are admitted. */
export function submitFiniteWork<T>(modelId: string, insert: () => Promise<T>): Promise<T> {
  return withFiniteAdmission(() => queueFiniteWork(modelId, insert));
}

/** While `work` runs, no live session starts, no store moves and no model is removed. */
export async function withFiniteAdmission<T>(work: () => Promise<T>): Promise<T> {
  acquireFiniteInferenceAdmission();
  try {
    await ensureLibraryIsWritable();
    return await work();
  } finally {
    releaseFiniteInferenceAdmission();
  }
}

/** For callers inside `withFiniteAdmission`. A paused queue is recovered first. */
export async function queueFiniteWork<T>(modelId: string, insert: () => Promise<T>): Promise<T> {
  await ensureInferenceCanBeQueued(modelId);
  const inserted = await insert();
  schedulePump();
  return inserted;
}

/** Whether the model is installed is not asked here: the caller needs its folder anyway. */
export function assertInferenceCanBeQueued(modelId: string) {
  const freeBytes = criticalFreeBytes(openEngine(), "queueing");
  if (freeBytes !== null) throw new InsufficientDiskSpaceError(freeBytes);
  if (isLiveInferenceReserved()) throw new LiveInferenceBusyError();

  executorOf({ executionBackend: cloudProviderForModel(modelId) ?? "local" }).assertReady(modelId);
}

function acquireFiniteInferenceAdmission() {
  if (isLibraryRelocationActive()) throw new LibraryRelocatingError("generating");
  if (!reserveFiniteInferenceAdmission()) throw new LiveInferenceBusyError();
}

async function ensureInferenceCanBeQueued(modelId: string) {
  assertInferenceCanBeQueued(modelId);
  if (!openEngine().dispatchPaused) return;
  try {
    await recoverInferenceQueue({ force: true });
  } catch (cause) {
    throw new InferenceServiceUnavailableError(
      "The local inference service is unavailable. Retry when the service is healthy.",
      { cause },
    );
  }
  // Restarting the sidecar takes seconds, in which anything may have changed.
  assertInferenceCanBeQueued(modelId);
}
