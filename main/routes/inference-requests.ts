import { InvalidRequestError } from "../../shared/errors";
import {
  integerBetween,
  limitedText,
  nonEmptyString,
  optionalNumber,
  optionalString,
  supportedText,
} from "../../shared/fields";
import type { QwenExample } from "../../shared/inference";
import { musicalKey } from "../../shared/musical-keys";
import { UNSTORABLE } from "../frame/storable-text";
import { normalizeSampleTagNames } from "../generated-audio/tags";
import type { AudioJobSelection } from "../inference/jobs/job-store";
import { requireQwenModel, requireQwenOperation } from "../inference/qwen-operations";
import type { QwenJobInput, StandaloneGenerateInput } from "../inference/standalone-jobs";
import { parseRouteId } from "./route-identifier";

// The shapes of the two standalone requests. Ranges and defaults are the submission's business.
// Fields are checked in the order in which they stand here, and unknown ones are ignored.

type Body = Record<string, unknown>;

/** The query of the job list. Without any of its three fields, every job is meant. */
export function parseJobSelection({ limit, finishedSince, variationIds }: Body) {
  if ((limit ?? finishedSince ?? variationIds) === undefined) return undefined;
  const selection: AudioJobSelection = {};
  if (limit !== undefined) selection.limit = integerBetween("limit", Number(limit), 1, 1000);
  if (variationIds !== undefined) {
    selection.variationIds = String(variationIds).split(",").map(parseRouteId);
  }
  if (finishedSince !== undefined) {
    selection.finishedSince = new Date(String(finishedSince));
    if (Number.isNaN(selection.finishedSince.getTime())) {
      throw new InvalidRequestError("finishedSince must be a date");
    }
  }
  return selection;
}

export function parseStableAudioRequest(body: Body): StandaloneGenerateInput {
  return {
    modelId: requiredText("modelId", body.modelId ?? "stable-audio-3-small-music", 200),
    prompt: requiredText("prompt", body.prompt, 4000),
    originalPrompt: optionalText("originalPrompt", body.originalPrompt, 4000),
    title: optionalText("title", body.title, 120),
    seconds: optionalNumberOrString("seconds", body.seconds),
    tempoBpm: optionalNumber("tempoBpm", body.tempoBpm),
    musicalKey: musicalKey(body.musicalKey ?? null, { nullable: true }),
    steps: optionalNumber("steps", body.steps),
    seed: optionalNumber("seed", body.seed),
    cfg: optionalNumber("cfg", body.cfg),
    negativePrompt: optionalText("negativePrompt", body.negativePrompt, 4000),
    checkTags: () => normalizeSampleTagNames(body.tags ?? []),
  };
}

/** A named operation fixes everything but the prompt; the body's other values are then not read. */
export async function parseQwenRequest(body: Body): Promise<QwenJobInput> {
  const { id: modelId, modelSize } = requireQwenModel(requiredText("modelId", body.modelId, 200));
  const operation = optionalText("operation", body.operation, 100);
  const settingsFor = operation === null ? null : requireQwenOperation(operation);
  const prompt = requiredText("prompt", body.prompt, MAX_QWEN_TEXT_LENGTH);
  const settings = settingsFor ? await settingsFor(prompt) : parseFreeSettings(body);
  return { modelId, modelSize, prompt, ...settings };
}

const MAX_QWEN_TEXT_LENGTH = 8000;
const MAX_EXAMPLES = 32;

function parseFreeSettings(body: Body) {
  return {
    system: optionalText("system", body.system, MAX_QWEN_TEXT_LENGTH),
    maxTokens: optionalNumber("maxTokens", body.maxTokens),
    temperature: optionalNumber("temperature", body.temperature),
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
      storableText("Each example string", text, MAX_QWEN_TEXT_LENGTH);
    return [bounded(user), bounded(assistant)];
  });
}

function optionalNumberOrString(field: string, value: unknown) {
  if (value === undefined || value === null) return undefined;
  if (typeof value === "number" || typeof value === "string") return value;
  throw new InvalidRequestError(`${field} must be a number or string`);
}

function requiredText(field: string, value: unknown, maxLength: number) {
  return storableText(field, nonEmptyString(field, value), maxLength);
}

function optionalText(field: string, value: unknown, maxLength: number) {
  const text = optionalString(field, value);
  return text === null ? null : storableText(field, text, maxLength);
}

function storableText(field: string, text: string, maxLength: number) {
  limitedText(field, text, maxLength, ({ length }) => length);
  return supportedText(field, text, UNSTORABLE);
}
