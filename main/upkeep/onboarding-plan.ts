import { GIB } from "../../shared/byte-units";
import { DISK_SPACE_CRITICAL_BYTES } from "../../shared/disk-space";
import type { ModelId } from "../../shared/models";
import {
  type OnboardingMachine,
  type OnboardingPlan,
  onboardingSelection,
} from "../../shared/onboarding";
import { requireCatalogModel } from "../models/catalog";
import { getModelLockEntry } from "../models/lock";
import { artifactsOf } from "../models/lock-format";

interface OnboardingSpace {
  plan: Pick<OnboardingPlan, "downloadBytes" | "requiredModelBytes">;
  modelFree: number;
  libraryFree: number;
  sameVolume: boolean;
}

/** What setup will install on this machine, with every file that models share counted once. */
export function buildOnboardingPlan(
  system: OnboardingMachine,
  isInstalled: (modelId: ModelId) => boolean,
): OnboardingPlan {
  const { modelIds, destination, reason } = onboardingSelection(system);
  const models = modelIds.map((id) => ({
    id,
    name: requireCatalogModel(id).name,
    bytes: getModelLockEntry(id).totalBytes,
    installed: isKnownInstalled(id, isInstalled),
  }));

  const filesOf = ({ id }: { id: ModelId }) => artifactsOf(getModelLockEntry(id));
  const present = models.filter((model) => model.installed).flatMap(filesOf);
  const knownDigests = new Set(present.map((file) => file.sha256));
  let downloadBytes = 0;
  let requiredModelBytes = 0;
  for (const model of models.filter(({ installed }) => !installed)) {
    // Each install asks for its own room, on top of what the earlier ones have taken.
    const ownNeed = Math.max(requireCatalogModel(model.id).minFreeDiskBytes, model.bytes);
    requiredModelBytes = Math.max(requiredModelBytes, downloadBytes + ownNeed);
    for (const { sha256, size } of filesOf(model)) {
      if (!knownDigests.has(sha256)) downloadBytes += size;
      knownDigests.add(sha256);
    }
  }
  const supported = reason === null;
  return { supported, reason, destination, models, downloadBytes, requiredModelBytes };
}

/** After the downloads, the library must still have the reserve without which nothing generates. */
export function assertOnboardingSpace({
  plan,
  modelFree,
  libraryFree,
  sameVolume,
}: OnboardingSpace) {
  const libraryReserve = sameVolume ? DISK_SPACE_CRITICAL_BYTES : 0;
  const required = Math.max(plan.requiredModelBytes, plan.downloadBytes + libraryReserve);
  if (modelFree < required) {
    throw new Error(
      `Model storage needs at least ${(required / GIB).toFixed(1)} GB free. Free some space or choose another location.`,
    );
  }
  if (libraryFree < DISK_SPACE_CRITICAL_BYTES) {
    throw new Error(
      "Library storage needs at least 2 GB free for generation. Choose another location or free some space.",
    );
  }
}

/** The plan must be readable while the model drive is away; the preflight says what is wrong. */
function isKnownInstalled(modelId: ModelId, isInstalled: (modelId: ModelId) => boolean) {
  try {
    return isInstalled(modelId);
  } catch {
    return false;
  }
}
