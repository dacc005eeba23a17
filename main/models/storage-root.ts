import { createStoreRoot, type StorageBase, StorageUnavailableError } from "../storage/store-root";

export class ModelStorageUnavailableError extends StorageUnavailableError {
  override name = "ModelStorageUnavailableError";

  constructor(storageBase: StorageBase) {
    super("model storage location", storageBase);
  }
}

export const modelRoot = createStoreRoot({
  noun: "model",
  folderName: "Models",
  preferredKey: "modelStorageLocation",
  activeKey: "activeModelStorageLocation",
  unavailableError: (base) => new ModelStorageUnavailableError(base),
});

export const activeModelStorageBase = modelRoot.activeStorageBase;
export const unresolvedModelRootForStorageBase = modelRoot.unresolvedRootForStorageBase;
