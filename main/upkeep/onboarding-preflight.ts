import { accessSync, constants, statSync } from "node:fs";
import { app } from "#desktop";
import type { OnboardingPlan } from "../../shared/onboarding";
import { AUDIO_HELPERS, audioHelperPath } from "../frame/audio-helpers";
import {
  getSidecarStatus,
  getVerifiedSidecarHealth,
  retrySidecar,
  startSidecar,
} from "../inference/sidecar/supervisor";
import { isLibraryRelocationActive } from "../library/relocation-guard";
import { activeLibraryRootAbs } from "../library/storage-root";
import { requireCatalogModel } from "../models/catalog";
import { isModelStorageRelocationActive } from "../models/mutation-guard";
import { assertModelStorageHardLinks } from "../models/store/hard-link-probe";
import { modelRootAbs } from "../models/store/store-paths";
import { evaluateRuntimeCompatibility, getSystemInfo } from "../models/system-info";
import { storageFreeBytesAt } from "../storage/relocation/storage-volumes";
import { assertReadableAndWritable } from "../storage/store-root";
import { assertOnboardingSpace } from "./onboarding-plan";

/**
 * Checks that storage, machine, helpers and sidecar are ready. The message of its failure is what
 * the user reads. Only an `explicitStart`, the user's own click, revives a sidecar that gave up.
 */
export async function preflight(plan: OnboardingPlan, { explicitStart = false } = {}) {
  assertMachineAndStorageFit(plan);
  assertHelpersPresent();
  if (explicitStart && getSidecarStatus().state === "failed") await retrySidecar();
  else await startSidecar();
  await getVerifiedSidecarHealth({ requireAccepting: true });
}

function assertMachineAndStorageFit(plan: OnboardingPlan) {
  if (isLibraryRelocationActive() || isModelStorageRelocationActive()) {
    throw new Error("Wait for the storage move to finish before starting setup.");
  }
  const modelRoot = modelRootAbs();
  const libraryRoot = activeLibraryRootAbs();
  assertReadableAndWritable(modelRoot);
  assertReadableAndWritable(libraryRoot);

  const system = getSystemInfo();
  for (const { id } of plan.models) {
    const { compatible, reasons } = evaluateRuntimeCompatibility(requireCatalogModel(id), system);
    if (!compatible) throw new Error(reasons.join(" "));
  }

  assertModelStorageHardLinks(modelRoot);
  assertOnboardingSpace({
    plan,
    modelFree: storageFreeBytesAt(modelRoot),
    libraryFree: storageFreeBytesAt(libraryRoot),
    sameVolume: deviceOf(modelRoot) === deviceOf(libraryRoot),
  });
}

function assertHelpersPresent() {
  try {
    for (const helper of AUDIO_HELPERS) accessSync(audioHelperPath(helper), constants.X_OK);
  } catch (cause) {
    const message = app.isPackaged
      ? "A bundled audio component is missing. Reinstall Tolmira and retry."
      : "An audio helper is missing. Build the helpers by starting Tolmira with “npm run dev”, then retry setup.";
    throw new Error(message, { cause });
  }
}

function deviceOf(path: string) {
  return statSync(path, { bigint: true }).dev;
}
