import { readdirSync } from "node:fs";
import type { ModelId } from "../../../shared/models";
import { getModelLockEntry } from "../lock";
import { artifactsOf } from "../lock-format";
import { modelRootAbs } from "../store/store-paths";

export const MUSIC = "stable-audio-3-small-music";
/** Shares three of its four files with `MUSIC`. */
export const SFX = "stable-audio-3-small-sfx";
export const QWEN = "qwen3-1.7b";

/** Every name in the store, to compare before and after. */
export function storeListing(root = modelRootAbs()) {
  return readdirSync(root, { recursive: true, encoding: "utf8" }).sort();
}

/** The model's file whose path contains `name`. */
export function lockedArtifact(modelId: ModelId, name: string) {
  const artifact = artifactsOf(getModelLockEntry(modelId)).find(({ path }) => path.includes(name));
  if (!artifact) throw new Error(`${modelId} has no file named ${name}.`);
  return artifact;
}
