import {
  DISK_SPACE_CRITICAL_BYTES,
  DISK_SPACE_WARNING_BYTES,
  type DiskSpaceStatus,
  diskSpaceTier,
} from "../../shared/disk-space";
import { displayPathUnderHome, storageFreeBytesAt } from "../storage/relocation/storage-volumes";
import { activeLibraryRootAbs } from "./storage-root";

/** The room on the drive where new audio lands. Fails while that drive is away. */
export function generatedAudioDiskSpace(): DiskSpaceStatus {
  const root = activeLibraryRootAbs();
  const freeBytes = storageFreeBytesAt(root);
  return {
    tier: diskSpaceTier(freeBytes),
    freeBytes,
    warningBytes: DISK_SPACE_WARNING_BYTES,
    criticalBytes: DISK_SPACE_CRITICAL_BYTES,
    libraryPath: displayPathUnderHome(root),
  };
}
