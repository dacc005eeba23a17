import { InvalidRequestError } from "../../shared/errors";
import { onlyFields, requireNumber, requireRecord, requireString } from "../../shared/fields";
import { generatedAudioOwner } from "../generated-audio/generated-audio-owner";
import type { GeneratedAudioKind } from "../generated-audio/kind";
import { UNSUPPORTED_BY_LYRIA } from "../generated-audio/lyria-workflow";
import { generationMode } from "../generated-audio/recipe-fields";

// The shape of a request for audio. Ranges and combinations are the recipe's business.

/** What every such body begins with. `parseModelId` is the kind's own rule. */
export function readWorkflowBody<ModelId>(
  kind: GeneratedAudioKind,
  body: unknown,
  parseModelId: (value: string) => ModelId,
) {
  const fields = requireRecord(`${generatedAudioOwner(kind.id).label} request`, body);
  const modelId = parseModelId(requireString("modelId", fields.modelId));
  return { fields, modelId, prompt: requireString("prompt", fields.prompt) };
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
  onlyFields(`${kind.texts.noun} request`, fields, ["mode", ...Object.keys(common), ...allowed]);
  const advanced = allowed
    .filter((name) => Object.hasOwn(fields, name))
    .map((name) => [name, advancedValue(name, fields[name])] as const);
  return { mode, ...common, ...Object.fromEntries(advanced) };
}

export function refuseUnsupportedByLyria(
  { ProjectError }: GeneratedAudioKind["texts"],
  fields: Record<string, unknown>,
  asksForFills: boolean,
) {
  const unsupported = [...UNSUPPORTED_BY_LYRIA, "durationSeconds", "length"].find(
    (name) => (fields[name] ?? null) !== null,
  );
  if (unsupported) {
    const message = `${unsupported} is not supported by Lyria; describe length in the prompt`;
    throw new ProjectError(400, message, "invalid_lyria_request");
  }
  if (asksForFills) throw new InvalidRequestError("qwenFill is not supported by Lyria");
}

function advancedValue(field: string, value: unknown) {
  if (value === null) return null;
  return field === "seed" ? requireNumber(field, value) : requireString(field, value);
}
