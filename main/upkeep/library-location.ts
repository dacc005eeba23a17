import { createLibraryStorageLocation } from "../library/storage-location";
import { modelUsers } from "./model-users";

export const {
  libraryControllerConfig,
  libraryStorageLocation,
  reconcileLibraryStorageRelocation,
} = createLibraryStorageLocation(modelUsers);
