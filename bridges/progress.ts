import { AUDIOGRAM_EXPORT_PHASES, type AudiogramExportProgress } from "../shared/exports";
import { isIntegerBetween, isOneOf, isRecord } from "../shared/guards";
import {
  STORAGE_RELOCATION_PHASES,
  type StorageRelocationProgress,
} from "../shared/storage-location";

export function isStorageRelocationProgress(value: unknown): value is StorageRelocationProgress {
  return (
    isRecord(value) &&
    isOneOf(value.phase, STORAGE_RELOCATION_PHASES) &&
    isIntegerBetween(value.totalBytes, 0) &&
    isIntegerBetween(value.completedBytes, 0, value.totalBytes)
  );
}

export function isAudiogramExportProgress(value: unknown): value is AudiogramExportProgress {
  return (
    isRecord(value) &&
    isOneOf(value.phase, AUDIOGRAM_EXPORT_PHASES) &&
    isIntegerBetween(value.totalFrames, 1) &&
    isIntegerBetween(value.completedFrames, 0, value.totalFrames)
  );
}
