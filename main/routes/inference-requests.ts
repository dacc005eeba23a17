import { InvalidRequestError } from "../../shared/errors";
import type { QwenExample } from "../../shared/inference";
import { musicalKey } from "../../shared/musical-keys";
import { normalizeSampleTagNames } from "../generated-audio/tags";
import { isStorableText } from "../inference/execution/storable-text";
import { requireQwenModel, requireQwenOperation } from "../inference/qwen-operations";
import type { QwenJobInput, StandaloneGenerateInput } from "../inference/submission";

// The shapes of the two standalone requests. Ranges and defaults are the submission's business.
// Fields are checked in the order in which they stand here, and unknown ones are ignored.

type Body = Record<string, unknown>;

export function parseStableAudioRequest(body: Body): StandaloneGenerateInput {
  return {
    modelId: requiredString(body.modelId ?? "stable-audio-3-small-music", "modelId", 200),
    prompt: requiredString(body.prompt, "prompt", 4000),
    originalPrompt: optionalString(body.originalPrompt, "originalPrompt", 4000),
    title: optionalString(body.title, "title", 120),
    seconds: optionalNumberOrString(body.seconds, "seconds"),
    tempoBpm: optionalNumber(body.tempoBpm, "tempoBpm"),
    musicalKey: musicalKey(body.musicalKey ?? null, { nullable: true }),
    steps: optionalNumber(body.steps, "steps"),
    seed: optionalNumber(body.seed, "seed"),
    cfg: optionalNumber(body.cfg, "cfg"),
    negativePrompt: optionalString(body.negativePrompt, "negativePrompt", 4000),
    checkTags: () => normalizeSampleTagNames(body.tags ?? []),
  };
}

/** A named operation fixes everything but the prompt; the body's other values are then not read. */
export async function parseQwenRequest(body: Body): Promise<QwenJobInput> {
  const { id: modelId, modelSize } = requireQwenModel(requiredString(body.modelId, "modelId", 200));
  const operation = optionalString(body.operation, "operation", 100);
  const settingsFor = operation === null ? null : requireQwenOperation(operation);
  const prompt = requiredString(body.prompt, "prompt", MAX_QWEN_TEXT_LENGTH);
  const settings = settingsFor ? await settingsFor(prompt) : parseFreeSettings(body);
  return { modelId, modelSize, prompt, ...settings };
}

const MAX_QWEN_TEXT_LENGTH = 8000;
const MAX_EXAMPLES = 32;

function parseFreeSettings(body: Body) {
  return {
    system: optionalString(body.system, "system", MAX_QWEN_TEXT_LENGTH),
    maxTokens: optionalNumber(body.maxTokens, "maxTokens"),
    temperature: optionalNumber(body.temperature, "temperature"),
    examples: parseExamples(body.examples),
  };
}

function parseExamples(value: unknown): QwenExample[] | null {
  if (value === undefined || value === null) return null;
  if (!Array.isArray(value)) throw new InvalidRequestError("examples must be an array");
  if (value.length > MAX_EXAMPLES) {
    throw new InvalidRequestError(`examples must contain at most ${MAX_EXAMPLES} pairs`);
  }
  return value.map((pair: unknown) => {
    const [user, assistant] = Array.isArray(pair) && pair.length === 2 ? pair : [];
    if (typeof user !== "string" || typeof assistant !== "string") {
      throw new InvalidRequestError("Each example must be a [user, assistant] pair");
    }
    const bounded = (text: string) =>
      boundedText(text, "Each example string", MAX_QWEN_TEXT_LENGTH);
    return [bounded(user), bounded(assistant)];
  });
}

function requiredString(value: unknown, name: string, maxLength: number) {
  if (typeof value === "string" && value.trim() !== "") return boundedText(value, name, maxLength);
  throw new InvalidRequestError(`${name} must be a non-empty string`);
}

function optionalString(value: unknown, name: string, maxLength: number) {
  if (value === undefined || value === null) return null;
  if (typeof value === "string") return boundedText(value, name, maxLength);
  throw new InvalidRequestError(`${name} must be a string or null`);
}

function boundedText(text: string, name: string, maxLength: number) {
  if (text.length > maxLength) {
    throw new InvalidRequestError(`${name} must be at most ${maxLength} characters`);
  }
  if (!isStorableText(text)) {
    throw new InvalidRequestError(`${name} contains unsupported characters`);
  }
  return text;
}

function optionalNumber(value: unknown, name: string) {
  if (value === undefined || value === null) return undefined;
  if (typeof value === "number") return value;
  throw new InvalidRequestError(`${name} must be a number`);
}

function optionalNumberOrString(value: unknown, name: string) {
  if (value === undefined || value === null) return undefined;
  if (typeof value === "number" || typeof value === "string") return value;
  throw new InvalidRequestError(`${name} must be a number or string`);
}
