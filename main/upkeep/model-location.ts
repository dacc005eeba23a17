import { existsSync } from "node:fs";
import { join } from "node:path";
import {
  activeLibraryStorageBase,
  unresolvedLibraryRootForStorageBase,
} from "../library/storage-root";
import { CATALOG } from "../models/catalog";
import { modelInstaller } from "../models/downloads/download-manager";
import {
  MODEL_STORAGE_BUSY,
  releaseModelStorageRelocation,
  reserveModelStorageRelocation,
} from "../models/mutation-guard";
import { ModelStorageUnavailableError, modelRoot } from "../models/storage-root";
import {
  assertModelStorageHardLinks,
  ModelStorageHardLinksRequiredError,
} from "../models/store/hard-link-probe";
import { MANIFEST_FILE } from "../models/store/store-paths";
import { StorageLocationError } from "../storage/relocation/relocation-errors";
import type { StorageLocationDescriptor } from "../storage/relocation/storage-descriptor";
import { createStorageLocationController } from "../storage/relocation/storage-location-controller";
import { displayPathUnderHome } from "../storage/relocation/storage-volumes";
import { setSettingsUnsynced, syncSettingsToDisk } from "../storage/settings";
import { modelUsers } from "./model-users";

/**
 * Describes the model store to the relocation engine. Nothing outside the store holds a path into
 * it, so a move needs no journal and rewrites nothing.
 */
export function createModelStorageLocation({
  installer = modelInstaller,
  users = modelUsers,
  assertHardLinks = assertModelStorageHardLinks,
} = {}) {
  const descriptor: StorageLocationDescriptor = {
    noun: "model",
    cleanupSubject: "Models are",
    stagingPrefix: ".Models.moving-",
    defaultRootAbs: modelRoot.defaultRootAbs,
    rootForStorageBase: modelRoot.rootForStorageBase,
    commitLocations(preferred, active) {
      setSettingsUnsynced({ modelStorageLocation: preferred, activeModelStorageLocation: active });
      if (active !== null && holdsModels(modelRoot.unresolvedRootForStorageBase(active))) {
        modelRoot.expectContentUnder(active);
      }
    },
    syncPersistence: syncSettingsToDisk,
    reuseMatchingCopy: true,
    validateDestination(base) {
      try {
        assertHardLinks(modelRoot.rootForStorageBase(base));
      } catch (error) {
        if (!(error instanceof ModelStorageHardLinksRequiredError)) throw error;
        throw new StorageLocationError(error.message, "validation");
      }
    },
    beforeMove: () => users.stopSidecar(),
    otherStorageRoots: () => [
      { noun: "library", root: unresolvedLibraryRootForStorageBase(activeLibraryStorageBase()) },
    ],
    mayReturnTo: async (oldRoot, defaultRoot) => holdsModels(oldRoot) && !holdsModels(defaultRoot),
    displayPath: displayPathUnderHome,
  };

  return createStorageLocationController({
    ...modelRoot,
    descriptor,
    reserveRelocation: reserveModelStorageRelocation,
    releaseRelocation: releaseModelStorageRelocation,
    busyMessage: MODEL_STORAGE_BUSY,
    async assertIdle({ rootReachable }) {
      if (installer.hasActiveModelInstall()) {
        throw busy("Wait for model downloads to finish or cancel them");
      }
      if (users.isLive()) throw busy("Stop the live instrument");
      // Jobs that only wait must not keep the user on a drive that is gone.
      if (rootReachable ? await users.hasUnfinishedJobs() : users.isGenerating()) {
        throw busy("Wait for generation jobs to finish or cancel them");
      }
    },
    isUnavailableError: (error) => error instanceof ModelStorageUnavailableError,
    measureLabel: "Measuring model storage",
  });
}

export const modelStorageLocation = createModelStorageLocation();

function holdsModels(root: string) {
  return CATALOG.some(({ id }) => existsSync(join(root, id, MANIFEST_FILE)));
}

function busy(request: string) {
  return new StorageLocationError(`${request} before changing model storage.`, "busy");
}
