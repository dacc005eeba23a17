import { InvalidRequestError } from "../../shared/errors";
import { isRecord } from "../../shared/guards";
import { generatedAudioOwner } from "../generated-audio/generated-audio-owner";
import type { GeneratedAudioKind } from "../generated-audio/kind";
import {
  generationMode,
  refuseUnknownFields,
  requireString,
} from "../generated-audio/recipe-fields";

// The shape of a request for audio. Ranges and combinations are the recipe's business.

/** What every such body begins with. `parseModelId` is the kind's own rule. */
export function readWorkflowBody<ModelId>(
  kind: GeneratedAudioKind,
  body: unknown,
  parseModelId: (value: string) => ModelId,
) {
  if (!isRecord(body)) {
    throw new InvalidRequestError(
      `${generatedAudioOwner(kind.id).label} request must be an object`,
    );
  }
  const modelId = parseModelId(requireString("modelId", body.modelId));
  return { fields: body, modelId, prompt: requireString("prompt", body.prompt) };
}

/**
 * Completes the common fields with the mode and, in advanced mode, with those advanced fields that
 * the body has. Any other field of the body is refused.
 */
export function withModeFields<Common extends object>(
  kind: GeneratedAudioKind,
  fields: Record<string, unknown>,
  common: Common,
  advancedFields: readonly string[],
) {
  const mode = generationMode(fields.mode);
  const allowed = mode === "advanced" ? advancedFields : [];
  refuseUnknownFields(kind.texts.noun, fields, ["mode", ...Object.keys(common), ...allowed]);
  const advanced = allowed
    .filter((name) => Object.hasOwn(fields, name))
    .map((name) => [name, advancedValue(name, fields[name])] as const);
  return { mode, ...common, ...Object.fromEntries(advanced) };
}

export function requireNumber(field: string, value: unknown) {
  if (typeof value !== "number") throw new InvalidRequestError(`${field} must be a number`);
  return value;
}

function advancedValue(field: string, value: unknown) {
  if (value === null) return null;
  return field === "seed" ? requireNumber(field, value) : requireString(field, value);
}
