import type { ModelId } from "../../shared/models";

// The register of what is changing the model store right now. Everything here is synchronous, so
// whoever tests and reserves in one step can't be overtaken.

/** What to tell the user when a reservation is refused. */
export const MODEL_STORAGE_BUSY = "Another model storage operation is already in progress.";

const mutations: { modelId: ModelId; destructive: boolean }[] = [];
let relocating = false;

/**
 * Announces an install or a deletion. It is `destructive` when it replaces or removes files of an
 * existing install. Reservations are counted: a cancelled job still holds its own while the next
 * start of the same model waits for it.
 */
export function reserveModelMutation(modelId: ModelId, destructive: boolean) {
  if (relocating) return false;
  mutations.push({ modelId, destructive });
  return true;
}

export function releaseModelMutation(modelId: ModelId, destructive: boolean) {
  const index = mutations.findIndex(
    (held) => held.modelId === modelId && held.destructive === destructive,
  );
  if (index >= 0) mutations.splice(index, 1);
}

export function isModelMutationActive(modelId: ModelId) {
  return mutations.some((held) => held.modelId === modelId);
}

/** Fresh installs don't refuse a move here: the move's idle check does, with a better sentence. */
export function reserveModelStorageRelocation() {
  if (relocating || mutations.some((held) => held.destructive)) return false;
  relocating = true;
  return true;
}

export function releaseModelStorageRelocation() {
  relocating = false;
}

export function isModelStorageRelocationActive() {
  return relocating;
}
