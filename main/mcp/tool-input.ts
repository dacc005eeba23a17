import * as z from "zod";
import { isRecord } from "../../shared/guards";
import { isLyriaModelId, LYRIA_MODEL_IDS } from "../../shared/lyria";

export interface ToolInput<Value> {
  /** Throws `InvalidToolInputError`. */
  parse(input: unknown): Value;
  jsonSchema(): ObjectSchema;
}

export interface Problem {
  /** The way to the value, as in "tags.2". Empty for the input as a whole. */
  field: string;
  message: string;
}

export class InvalidToolInputError extends Error {
  override name = "InvalidToolInputError";

  constructor(readonly problems: Problem[]) {
    super(
      "Choose concrete values for every invalid or missing field and resubmit. Tolmira will not autofill them.",
    );
  }
}

// biome-ignore lint/suspicious/noExplicitAny: the kit's own type for any JSON
type Json = any;
type ObjectSchema = {
  type: "object";
  properties: Record<string, Json>;
  required?: string[];
} & Record<string, Json>;

/** An object with exactly these fields. `rules` judge it once each field is right by itself. */
export function toolInput<Shape extends z.ZodRawShape>(
  shape: Shape,
  rules: (input: z.output<z.ZodObject<Shape, z.core.$strict>>) => Problem[] = () => [],
) {
  const fields = z.strictObject(shape);
  let published: ObjectSchema | undefined;
  return {
    parse(input: unknown) {
      const parsed = fields.safeParse(input);
      if (!parsed.success) throw new InvalidToolInputError(parsed.error.issues.flatMap(problemsOf));
      const problems = rules(parsed.data);
      if (problems.length > 0) throw new InvalidToolInputError(problems);
      return parsed.data;
    },
    jsonSchema() {
      published ??= z.toJSONSchema(fields, { io: "input", unrepresentable: "any" }) as ObjectSchema;
      return published;
    },
  };
}

/**
 * The model decides which variant judges a call, so that a refusal names that variant's fields.
 * Clients refuse a schema whose root is a bare choice: it is one object, narrowed by a condition.
 */
export function chosenByModel<Stable, Lyria>(
  stable: ToolInput<Stable>,
  lyria: ToolInput<Lyria>,
): ToolInput<Stable | Lyria> {
  return {
    parse: (input) =>
      (isRecord(input) && isLyriaModelId(input.modelId) ? lyria : stable).parse(input),
    jsonSchema() {
      const { $schema, ...ofStable } = stable.jsonSchema();
      const { $schema: _, ...ofLyria } = lyria.jsonSchema();
      const modelId = {
        type: "string",
        enum: [...ofStable.properties.modelId.enum, ...LYRIA_MODEL_IDS],
      };
      return {
        $schema,
        type: "object",
        properties: { ...ofStable.properties, ...ofLyria.properties, modelId },
        required: ofStable.required?.filter((name) => ofLyria.required?.includes(name)),
        additionalProperties: false,
        if: { properties: { modelId: ofLyria.properties.modelId }, required: ["modelId"] },
        // biome-ignore lint/suspicious/noThenProperty: a keyword of JSON Schema, and no function
        then: ofLyria,
        else: ofStable,
      };
    },
  };
}

function problemsOf(issue: z.core.$ZodIssue): Problem[] {
  if (issue.code !== "unrecognized_keys")
    return [{ field: issue.path.join("."), message: issue.message }];
  return issue.keys.map((field) => ({
    field,
    message: "Unknown field for this tool and model; omit it.",
  }));
}
