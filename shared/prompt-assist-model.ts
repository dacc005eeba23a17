import { GIB } from "./byte-units";
import type { ModelId } from "./models";

export interface PromptAssistModel {
  readonly id: ModelId;
  /** The label by which preparation requests name the model to the sidecar. */
  readonly modelSize: "1.7B" | "4B";
  readonly shortName: string;
}

export const QWEN_1_7B_MODEL_ID = "qwen3-1.7b";
export const QWEN_4B_MODEL_ID = "qwen3-4b-instruct-2507";

const QWEN_MIN_MEMORY_BYTES = 8 * GIB;
export const LARGE_QWEN_MIN_MEMORY_BYTES = 16 * GIB;

export const PROMPT_ASSIST_MODELS: readonly PromptAssistModel[] = [
  { id: QWEN_1_7B_MODEL_ID, modelSize: "1.7B", shortName: "Qwen3 1.7B" },
  { id: QWEN_4B_MODEL_ID, modelSize: "4B", shortName: "Qwen3 4B" },
];

export function promptAssistModelById(id: string): PromptAssistModel | null {
  return PROMPT_ASSIST_MODELS.find((model) => model.id === id) ?? null;
}

/** The best installed model that the memory allows, or null when prompt assistance is off. */
export function pickPromptAssistModel(
  installedIds: readonly ModelId[],
  totalMemoryBytes: number,
): PromptAssistModel | null {
  if (totalMemoryBytes >= LARGE_QWEN_MIN_MEMORY_BYTES && installedIds.includes(QWEN_4B_MODEL_ID)) {
    return promptAssistModelById(QWEN_4B_MODEL_ID);
  }
  if (totalMemoryBytes >= QWEN_MIN_MEMORY_BYTES && installedIds.includes(QWEN_1_7B_MODEL_ID)) {
    return promptAssistModelById(QWEN_1_7B_MODEL_ID);
  }
  return null;
}
