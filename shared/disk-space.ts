import { GIB } from "./byte-units";

export const DISK_SPACE_WARNING_BYTES = 10 * GIB;
export const DISK_SPACE_CRITICAL_BYTES = 2 * GIB;

export type DiskSpaceTier = "ok" | "low" | "critical";

/** The room that is left on the drive of the library. */
export interface DiskSpaceStatus {
  tier: DiskSpaceTier;
  freeBytes: number;
  warningBytes: number;
  criticalBytes: number;
  /** In display form: "~" stands for the home folder. */
  libraryPath: string;
}

export function diskSpaceTier(freeBytes: number): DiskSpaceTier {
  if (freeBytes < DISK_SPACE_CRITICAL_BYTES) return "critical";
  return freeBytes < DISK_SPACE_WARNING_BYTES ? "low" : "ok";
}

/** An unknown status blocks nothing. */
export function diskSpaceBlocksGeneration(status: DiskSpaceStatus | null | undefined) {
  return status?.tier === "critical";
}
