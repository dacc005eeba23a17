import { readFileSync } from "node:fs";
import { isRecord } from "../../shared/guards";
import type { ModelId } from "../../shared/models";
import { resourcePath } from "../frame/application-paths";
import { type ModelLock, type ModelLockEntry, validateLock } from "./lock-format";

let shipped: { lock: ModelLock; standIn: boolean } | undefined;

export function getModelLockEntry(modelId: ModelId): ModelLockEntry {
  const entry = findModelLockEntry(modelId);
  if (!entry) throw new Error(`Model lock has no entry for ${modelId}.`);
  return entry;
}

export function findModelLockEntry(modelId: ModelId): ModelLockEntry | undefined {
  const { models } = shippedLock().lock;
  return Object.hasOwn(models, modelId) ? models[modelId] : undefined;
}

/** Whether the lock pins the packages of the stand-in hub, which the real Hub doesn't have. */
export function shipsStandInLock() {
  return shippedLock().standIn;
}

function shippedLock() {
  if (!shipped) {
    const value: unknown = JSON.parse(readFileSync(resourcePath("model-lock.json"), "utf8"));
    shipped = { lock: validateLock(value), standIn: isRecord(value) && value.standIn === true };
  }
  return shipped;
}
