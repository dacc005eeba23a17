/*
 * Gathers facts about the machine and judges models against them. The runtime check collects the
 * reasons why a model can't run; the download check adds disk space to those, and the
 * recommendation turns the first of them into "unavailable" before it goes by model id. These
 * three gather the facts themselves unless the caller hands them in.
 */
import { freemem } from "node:os";
import { GIB } from "../../shared/byte-units";
import type { HardwareRecommendation, ModelCompatibility, SystemInfo } from "../../shared/models";
import {
  LARGE_QWEN_MIN_MEMORY_BYTES,
  QWEN_1_7B_MODEL_ID,
  QWEN_4B_MODEL_ID,
} from "../../shared/prompt-assist-model";
import { displayPathUnderHome, storageFreeBytesAt } from "../storage/relocation/storage-volumes";
import type { CatalogModel } from "./catalog-model";
import { machineFacts } from "./machine-facts";
import { modelRootAbs } from "./store/store-paths";

/**
 * Names must match exactly, so "Apple M4 Max" is turned down. `null` belongs to the element type
 * so that an unknown chip can be looked up, and it isn't in the set. The message in
 * `evaluateRuntimeCompatibility` lists the same chips and has to change along with these.
 */
const MAGENTA_REALTIME_BASE_CHIPS = new Set<string | null>([
  "Apple M2 Max",
  "Apple M3 Max",
  "Apple M4 Pro",
  "Apple M5 Pro",
  "Apple M5 Max",
]);

/** Fails when the model drive can't be reached. To judge several models, take one and pass it on. */
export function getSystemInfo(): SystemInfo {
  const root = modelRootAbs();
  const { platform, arch, chipFamily, totalMemoryBytes } = machineFacts();
  return {
    platform,
    arch,
    isAppleSilicon: platform === "darwin" && (arch === "arm64" || arch === "arm"),
    chipFamily,
    totalMemoryBytes,
    freeMemoryBytes: freemem(),
    freeDiskBytes: freeDiskBytesAt(root),
    modelRoot: displayPathUnderHome(root),
  };
}

/** Whether the model can run on this machine at all. */
export function evaluateRuntimeCompatibility(
  model: CatalogModel,
  system = getSystemInfo(),
): ModelCompatibility {
  const reasons: string[] = [];
  if (model.requiresAppleSilicon && !system.isAppleSilicon) reasons.push("Requires Apple Silicon.");
  // Asked only of Apple Silicon, so that an Intel Mac gets one reason and not two.
  if (
    model.id === "magenta-realtime-2-base" &&
    system.isAppleSilicon &&
    !supportsMagentaRealtimeBase(system.chipFamily)
  ) {
    reasons.push("Live sessions require an M2 Max, M3 Max, M4 Pro, M5 Pro, or M5 Max Mac.");
  }
  if (system.totalMemoryBytes < model.minMemoryBytes) {
    reasons.push(`Requires at least ${model.minMemoryBytes / GIB} GB of system memory.`);
  }
  return { compatible: reasons.length === 0, reasons };
}

/** Whether the model can run, and there is room to download it. */
export function evaluateCompatibility(
  model: CatalogModel,
  system = getSystemInfo(),
): ModelCompatibility {
  // The array is new for each call, so the disk reason can be added to it. The `compatible` flag
  // that comes with it is left behind, because it knows nothing of the disk.
  const { reasons } = evaluateRuntimeCompatibility(model, system);
  if (system.freeDiskBytes < model.minFreeDiskBytes) {
    reasons.push(
      `Needs roughly ${model.minFreeDiskBytes / GIB} GB of free disk at ${system.modelRoot}.`,
    );
  }
  return { compatible: reasons.length === 0, reasons };
}

/**
 * Leaves disk space out, so a full disk doesn't change which model is recommended. `null` means
 * that the model can run but has no ranking.
 */
export function hardwareRecommendation(
  model: CatalogModel,
  system = getSystemInfo(),
): HardwareRecommendation | null {
  const [obstacle] = evaluateRuntimeCompatibility(model, system).reasons;
  if (obstacle) return { status: "unavailable", reason: obstacle };
  switch (model.id) {
    case "stable-audio-3-medium":
      return recommended(
        "Recommended default; its persistent cache uses approximately 7.2 GB of unified memory.",
      );
    case "stable-audio-3-small-music":
    case "stable-audio-3-small-sfx":
      return supported("Supported; Medium is the higher-quality default on this Mac.");
    case QWEN_1_7B_MODEL_ID:
      // At the limit itself this model already gives way to the larger one: 8 GB gets
      // "recommended" here, 16 GB "supported".
      return system.totalMemoryBytes < LARGE_QWEN_MIN_MEMORY_BYTES
        ? recommended("Recommended prompt assistant for this Mac.")
        : supported("Supported; Qwen3 4B is the higher-quality default on this Mac.");
    case QWEN_4B_MODEL_ID:
      return recommended("Recommended higher-quality prompt assistant for this Mac.");
    default:
      return null;
  }
}

export function supportsMagentaRealtimeBase(chipFamily: string | null) {
  return MAGENTA_REALTIME_BASE_CHIPS.has(chipFamily);
}

function recommended(reason: string): HardwareRecommendation {
  return { status: "recommended", reason };
}

function supported(reason: string): HardwareRecommendation {
  return { status: "supported", reason };
}

/**
 * A volume that can't be measured counts as full. The system info can still be given, and a model
 * that needs disk space is reported as short of it.
 */
function freeDiskBytesAt(root: string) {
  try {
    return storageFreeBytesAt(root);
  } catch {
    return 0;
  }
}
