/*
 * Decides whether a model can be used and where its weights are. A Stable Audio request is
 * resolved to a cloud or local target, whose backend fields can be stored with a job. Before
 * running, the model is checked for changes in progress and for compatibility with the system. The
 * path remembered by a job is compared with the installed revision, so that a job doesn't run on
 * other weights than it was queued with.
 */
import { STABILITY_MODEL_ID, STABILITY_PROVIDER_MODEL_ID } from "../../shared/cloud-generation";
import { errorMessage, InvalidRequestError } from "../../shared/errors";
import { isOneOf } from "../../shared/guards";
import {
  PROMPT_ASSIST_MODELS,
  type PromptAssistModel,
  pickPromptAssistModel,
} from "../../shared/prompt-assist-model";
import { getCatalogModel } from "../models/catalog";
import { isModelMutationActive } from "../models/mutation-guard";
import { ModelStorageUnavailableError } from "../models/storage-root";
import { isModelInstalled, modelRevisionRootAbs } from "../models/store/store";
import { evaluateRuntimeCompatibility, getSystemInfo } from "../models/system-info";
import { realPath } from "../storage/safe-paths";
import { cloudCredential } from "./cloud-generation";
import {
  InferenceCompatibilityError,
  ModelBusyError,
  ModelNotInstalledError,
  UnknownModelError,
} from "./inference-errors";
import { SA3_MODELS } from "./stable-audio-parameters";

/** Where a Stable Audio job will run, and with what. */
export interface StableAudioTarget {
  id: (typeof SA3_MODELS)[number] | typeof STABILITY_MODEL_ID;
  executionBackend: "local" | "stability";
  /**
   * Set for a local target and null for the cloud. The two provider fields below are the other way
   * round.
   */
  weightsPath: string | null;
  providerModelId: string | null;
  providerKeyFingerprint: string | null;
}

/** The model of a queued job has been removed or replaced. */
export class ModelUnavailableError extends Error {
  override name = "ModelUnavailableError";
}

/**
 * The cloud model is handled first because it needs no catalog entry and no installation. For the
 * others the order of the checks picks the error: unknown id, then a model that can't generate
 * here, then one that isn't installed.
 */
export function resolveStableAudioTarget(modelId: string): StableAudioTarget {
  if (modelId === STABILITY_MODEL_ID) {
    return {
      id: modelId,
      executionBackend: "stability",
      weightsPath: null,
      providerModelId: STABILITY_PROVIDER_MODEL_ID,
      providerKeyFingerprint: cloudCredential().fingerprint,
    };
  }
  const { name } = requireCatalogModel(modelId);
  // This also narrows `modelId` to the ids that `StableAudioTarget` allows.
  if (!isOneOf(modelId, SA3_MODELS)) {
    throw new InvalidRequestError(`Generation not wired for model ${modelId}`);
  }
  if (!isModelInstalled(modelId)) {
    throw new InvalidRequestError(`Install ${name} before generating`);
  }
  return {
    id: modelId,
    executionBackend: "local",
    weightsPath: modelRevisionRootAbs(modelId),
    providerModelId: null,
    providerKeyFingerprint: null,
  };
}

/**
 * Leaves out the id and the weights path, which a caller has to keep separately if it needs them.
 */
export function targetJobFields(target: StableAudioTarget) {
  const { executionBackend, providerModelId, providerKeyFingerprint } = target;
  return { executionBackend, providerModelId, providerKeyFingerprint };
}

/** The language model that prepares requests, or null when none is at hand that fits. */
export function installedPromptAssistModel(): PromptAssistModel | null {
  try {
    const system = getSystemInfo();
    // A model counts only if it is in the catalog, installed and compatible. The choice among
    // those left also depends on the total memory.
    const usableIds = PROMPT_ASSIST_MODELS.map(({ id }) => id).filter((id) => {
      const model = getCatalogModel(id);
      return (
        model && isModelInstalled(id) && evaluateRuntimeCompatibility(model, system).compatible
      );
    });
    return pickPromptAssistModel(usableIds, system.totalMemoryBytes);
  } catch (error) {
    // The models' drive is away, and the cloud can do without it.
    if (error instanceof ModelStorageUnavailableError) return null;
    // Other failures are passed on, so null isn't mistaken for them.
    throw error;
  }
}

export function assertModelCanRun(modelId: string) {
  const model = requireCatalogModel(modelId);
  // Checked before compatibility, so a model that is being changed is reported as busy even if it
  // couldn't run here anyway.
  if (isModelMutationActive(modelId)) throw new ModelBusyError();
  const { compatible, reasons } = evaluateRuntimeCompatibility(model, getSystemInfo());
  if (!compatible) {
    // Only the first reason is shown, and the general sentence stands in when there is none.
    throw new InferenceCompatibilityError(reasons[0] ?? `${model.name} is unavailable on this Mac`);
  }
}

/** The folder of the model's installed revision. */
export function requireInstalledModelRoot(modelId: string): string {
  if (!getCatalogModel(modelId) || !isModelInstalled(modelId)) {
    throw new ModelNotInstalledError(modelId);
  }
  return modelRevisionRootAbs(modelId);
}

/** The same, provided it is still the revision that the job was queued with. */
export function requireCurrentModelRoot(modelId: string, requestedPath: string): string {
  try {
    const root = requireInstalledModelRoot(modelId);
    // Both sides are resolved, so two spellings of one folder, for example through a link, count
    // as the same revision.
    if (realPath(requestedPath) === realPath(root)) return root;
  } catch (cause) {
    // A missing model and a path that can't be resolved both end up as `ModelUnavailableError`,
    // with the first error kept as its cause.
    throw new ModelUnavailableError(errorMessage(cause), { cause });
  }
  // Thrown outside the `try`, so the `catch` above doesn't wrap it a second time.
  throw new ModelUnavailableError(`Model ${modelId} changed after this job was queued`);
}

function requireCatalogModel(modelId: string) {
  const model = getCatalogModel(modelId);
  if (!model) throw new UnknownModelError(modelId);
  return model;
}
