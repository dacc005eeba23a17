/*
 * Turns a model id and an operation name into what a text job needs, or throws an
 * `InvalidRequestError` that says why it can't. Prompt enhancement has fixed settings here, while
 * other operations take theirs from the kinds of the open engine.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { InvalidRequestError } from "../../shared/errors";
import { isOneOf } from "../../shared/guards";
import { QWEN_OPERATIONS, type QwenOperation } from "../../shared/inference";
import { type PromptAssistModel, promptAssistModelById } from "../../shared/prompt-assist-model";
import { isModelInstalled, modelRevisionRootAbs } from "../models/store/store";
import { openEngine } from "./generate-service";
import type { TextOperationSettings } from "./registered-kind";

/** What a named operation decides for its job, given the user's prompt. */
type OperationSettings = (
  prompt: string,
) => Promise<TextOperationSettings & { operation: QwenOperation }>;

export function requireQwenModel(modelId: string): PromptAssistModel {
  const model = promptAssistModelById(modelId);
  if (!model) throw new InvalidRequestError("modelId must be a supported Qwen prompt-assist model");
  if (!isModelInstalled(modelId)) {
    throw new InvalidRequestError(`Install ${modelId} before using Qwen`);
  }
  // Being listed as installed isn't enough: a revision folder without `config.json` is refused as
  // incomplete.
  if (!existsSync(join(modelRevisionRootAbs(modelId), "config.json"))) {
    throw new InvalidRequestError(`Installed ${modelId} is incomplete`);
  }
  return model;
}

/** An operation of a kind that isn't registered is as unknown as any other word. */
export function requireQwenOperation(name: string): OperationSettings {
  // Answered before the engine is opened, and with the same settings whatever the prompt.
  if (name === "prompt-enhancement") {
    return async () => ({ operation: name, system: enhanceSystemPrompt(), maxTokens: 256 });
  }
  if (isOneOf(name, QWEN_OPERATIONS)) {
    // The first kind with an entry for this name wins. If none has one, control falls through to
    // the error below, just as for a word outside the list.
    const settingsFor = openEngine()
      .kinds.map((kind) => kind.textOperations[name])
      .find(Boolean);
    if (settingsFor) return async (prompt) => ({ operation: name, ...(await settingsFor(prompt)) });
  }
  throw new InvalidRequestError(`operation must be ${QWEN_OPERATIONS.join(", ")}, or null`);
}

function enhanceSystemPrompt() {
  return [
    "You rewrite short creative briefs into clear Stable Audio 3 text prompts.",
    "Output only the improved prompt, with no quotes, preamble or explanation.",
    "Prefer concrete instruments, tempo, mood and texture, and keep it under 60 words.",
    "Never mention AI, models, or that anything was rewritten.",
  ].join(" ");
}
