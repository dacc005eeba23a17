import { GIB } from "./byte-units";
import type { ModelDownloadProgress, ModelId, SystemInfo } from "./models";
import { QWEN_1_7B_MODEL_ID, QWEN_4B_MODEL_ID } from "./prompt-assist-model";

export type OnboardingPhase =
  | "setup"
  | "preparing"
  | "downloading"
  | "verifying"
  | "complete"
  | "failed"
  | "cancelling"
  | "cancelled";

export type OnboardingMachine = Pick<SystemInfo, "isAppleSilicon" | "totalMemoryBytes">;

export interface OnboardingSelection {
  /** In install order. */
  modelIds: ModelId[];
  /** The page that opens once setup is complete. */
  destination: "/songs" | "/samples";
  /** Why local generation is unavailable; null when it is available. */
  reason: string | null;
}

export interface OnboardingPlanModel {
  id: ModelId;
  name: string;
  /** The whole package, files shared with another model included. */
  bytes: number;
  installed: boolean;
}

export interface OnboardingPlan extends Omit<OnboardingSelection, "modelIds"> {
  supported: boolean;
  models: OnboardingPlanModel[];
  /** Still to download, each distinct file counted once. */
  downloadBytes: number;
  /** The most free space that the model store needs at any point of the installs. */
  requiredModelBytes: number;
}

export interface OnboardingStatus {
  completed: boolean;
  phase: OnboardingPhase;
  plan: OnboardingPlan;
  currentModelId: ModelId | null;
  download: Pick<ModelDownloadProgress, "activity" | "currentFile" | "bytesPerSecond"> | null;
  /** These two describe the last run and count whole packages, unlike `plan.downloadBytes`. */
  completedBytes: number;
  totalBytes: number;
  error: string | null;
  /** The last run failed because Hugging Face refused access. */
  needsAccess: boolean;
  testProfile: boolean;
}

export function onboardingIsRunning(phase: OnboardingPhase) {
  return ["preparing", "downloading", "verifying", "cancelling"].includes(phase);
}

export function onboardingSelection(system: OnboardingMachine): OnboardingSelection {
  if (!system.isAppleSilicon || system.totalMemoryBytes < 8 * GIB) {
    return {
      modelIds: [],
      destination: "/samples",
      reason: "Local generation requires an Apple Silicon Mac with at least 8 GB of memory.",
    };
  }
  if (system.totalMemoryBytes >= 16 * GIB) {
    return {
      modelIds: ["stable-audio-3-medium", QWEN_4B_MODEL_ID],
      destination: "/songs",
      reason: null,
    };
  }
  return {
    modelIds: ["stable-audio-3-small-music", "stable-audio-3-small-sfx", QWEN_1_7B_MODEL_ID],
    destination: "/samples",
    reason: null,
  };
}
