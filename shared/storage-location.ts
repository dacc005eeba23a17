/** Where one store (the library, or the models) lies. All paths are in display form. */
export interface StorageLocationSettingsView {
  preference: "default" | "custom";
  selectedLocation: string;
  activeLocation: string;
  activeLocationAvailable: boolean;
  defaultLocation: string;
  /** A reset to the default folder waits for the drive, or for free space. */
  pendingDefaultMove: boolean;
  storedBytes: number;
  storedBytesExact: boolean;
  freeBytes: number;
}

export const STORAGE_RELOCATION_PHASES = [
  "preparing",
  "copying",
  "verifying-copy",
  "verifying-source",
  "finalizing",
  "cleaning-up",
] as const;
export type StorageRelocationPhase = (typeof STORAGE_RELOCATION_PHASES)[number];

export interface StorageRelocationProgress {
  phase: StorageRelocationPhase;
  completedBytes: number;
  /** 0 in the phases that count no bytes. */
  totalBytes: number;
}

export type StorageRelocationResult =
  | { status: "updated"; moved: boolean; cleanupWarning: string | null }
  | {
      status: "deferred";
      reason: "unavailable" | "space";
      requiredBytes: number;
      availableBytes: number;
    };

/** What the bridge answers when a page asks to change a storage location. */
export type StorageMoveResult =
  StorageRelocationResult | { status: "cancelled" } | { status: "failed"; message: string };
