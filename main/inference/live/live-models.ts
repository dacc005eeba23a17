/*
 * Turns a model ID into the real paths that the helper loads, or throws the reason why it cannot
 * be played now. Hardware, a running storage operation and installation are checked in that order
 * before any path is resolved. Those three refusals are MagentaLiveErrors with advice for the
 * user, while a damaged package throws a plain Error.
 */
import { realpathSync, statSync } from "node:fs";
import { join, sep } from "node:path";
import type { InstrumentId } from "../../../shared/instruments";
import type { LiveModelId } from "../../../shared/instruments/live-controls";
import type { SystemInfo } from "../../../shared/models";
import { isModelMutationActive } from "../../models/mutation-guard";
import { isModelInstalled, modelRevisionRootAbs } from "../../models/store/store";
import { getSystemInfo, supportsMagentaRealtimeBase } from "../../models/system-info";
import { liveConflict, MagentaLiveError } from "./live-errors";

/**
 * The name is both the folder and the file stem of the package, and the size appears in the advice
 * for Vorel. A LiveModelId without an entry fails to compile.
 */
const PACKAGES = {
  "magenta-realtime-2-small": { name: "mrt2_small", size: "Small" },
  "magenta-realtime-2-base": { name: "mrt2_base", size: "Base" },
} satisfies Record<LiveModelId, object>;

/** Where the helper finds the model, if this machine can play it right now. */
export function resolveLiveModel(
  modelId: LiveModelId,
  instrumentId: InstrumentId,
  system = getSystemInfo(),
) {
  // Comes first, so that nobody is told to install a model that this Mac cannot run.
  const unfit = magentaHardwareError(modelId, system, instrumentId);
  if (unfit) throw new MagentaLiveError(422, "incompatible_hardware", unfit);
  if (isModelMutationActive(modelId))
    throw liveConflict("A model storage operation is in progress");
  return installedModelPaths(modelId, instrumentId);
}

function magentaHardwareError(
  modelId: LiveModelId,
  system: SystemInfo,
  instrumentId: InstrumentId,
) {
  const product = instrumentId === "vorel" ? "Vorel" : "Magenta RealTime 2";
  if (!system.isAppleSilicon) return `${product} requires an Apple Silicon Mac`;
  // The small model has no such chip list and passes on any Apple Silicon Mac.
  if (modelId === "magenta-realtime-2-base" && !supportsMagentaRealtimeBase(system.chipFamily)) {
    return `${product} Base requires an M2 Max, M3 Max, M4 Pro, M5 Pro, or M5 Max Mac`;
  }
  return null;
}

function installedModelPaths(modelId: LiveModelId, instrumentId: InstrumentId) {
  const { name, size } = PACKAGES[modelId];
  if (!isModelInstalled(modelId)) {
    const advice =
      instrumentId === "vorel"
        ? `Install Vorel ${size} in Tolmira before starting Vorel`
        : "Install the selected Magenta RealTime 2 model before starting live inference";
    throw new MagentaLiveError(409, "model_not_installed", advice);
  }

  // The root is resolved too, or a symbolic link above it would make the prefix test below fail
  // for good files.
  const root = realpathSync.native(modelRevisionRootAbs(modelId));
  function inRoot(...names: string[]) {
    // Throws when the path does not exist, so a missing file fails here, before the type checks.
    const path = realpathSync.native(join(root, ...names));
    // The separators keep a sibling out: /m/ab starts with /m/a, but /m/ab/ does not start with
    // /m/a/.
    if ((path + sep).startsWith(root + sep)) return path;
    throw new Error("Installed Magenta model path escaped its snapshot root");
  }
  const modelPath = inRoot("models", name, `${name}.mlxfn`);
  const statePath = inRoot("models", name, `${name}_state.safetensors`);
  const resourcesPath = inRoot("resources");

  // The state file must be present although its path is not returned.
  if (!statSync(modelPath).isFile() || !statSync(statePath).isFile()) {
    throw new Error("Installed Magenta model package is incomplete");
  }
  if (!statSync(resourcesPath).isDirectory())
    throw new Error("Installed Magenta resources are incomplete");
  return { modelPath, resourcesPath };
}
