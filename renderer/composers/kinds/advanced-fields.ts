import {
  A_CAPPELLA_FORMAT,
  defaultSampleFormat,
  SAMPLE_GENERATION_TYPES,
} from "../../../shared/kinds/generated-audio-recipes";

// The advanced fields are texts in a form, trimmed texts in a request, and values in a recipe.

type StoredValue = string | number | readonly string[] | null;

export function emptyAdvanced<Field extends string>(fields: readonly Field[]) {
  return advancedFromRecipe(fields, {});
}

export function advancedFromRecipe<Field extends string>(
  fields: readonly Field[],
  recipe: Partial<Record<NoInfer<Field>, StoredValue>>,
) {
  const textOf = (value?: StoredValue) =>
    Array.isArray(value) ? value.join(", ") : `${value ?? ""}`;
  const entries = fields.map((field) => [field, textOf(recipe[field])]);
  return Object.fromEntries(entries) as Record<Field, string>;
}

export interface DrawnSeed {
  /** That of the take on show, if nobody has typed it. The form shows it, and does no more with it. */
  drawnSeed?: string;
}

/** Beside a seed that the next take won't have. */
export const DRAWN_SEED_HINT = "from this take";

/** Sent or saved, a seed that a take has drawn would make the same sound again. */
export function withDrawnSeed<Form extends { advanced: { seed: string } }>(
  form: Form,
  madeFrom: { advanced: { seed?: string } } | undefined,
): Form & DrawnSeed {
  const { seed } = form.advanced;
  const typed = madeFrom?.advanced.seed;
  if (typed && Number(typed) === Number(seed)) return form;
  return { ...form, advanced: { ...form.advanced, seed: "" }, drawnSeed: seed || undefined };
}

/** What the host gives a take for which no format was typed. */
const FILLED_FORMATS = [...SAMPLE_GENERATION_TYPES.map(defaultSampleFormat), A_CAPPELLA_FORMAT];

/** A simple take has none of the advanced texts but such a format, so what was typed there stays. */
export function withTypedTexts<Form extends { mode: string; advanced: object }>(
  form: Form,
  madeFrom: { advanced: Record<string, string> } | undefined,
): Form {
  if (form.mode !== "simple" || !madeFrom) return form;
  const typed = Object.entries(madeFrom.advanced).filter(
    ([field, text]) => text !== "" && !(field === "format" && FILLED_FORMATS.includes(text)),
  );
  return { ...form, advanced: { ...form.advanced, ...Object.fromEntries(typed) } };
}

/** Whatever the user types makes the seed their own, be it the same number or none. */
export function withAdvancedField<Field extends string>(
  { advanced, drawnSeed }: DrawnSeed & { advanced: Record<Field, string> },
  field: Field,
  text: string,
) {
  return {
    advanced: { ...advanced, [field]: text },
    drawnSeed: field === "seed" ? undefined : drawnSeed,
  };
}

/** Simple mode asks for none of them, whatever they hold. A blank text is left out. */
export function advancedRequest<Field extends string>(
  fields: readonly (Field | "seed")[],
  { mode, advanced }: { mode: string; advanced: Record<NoInfer<Field> | "seed", string> },
) {
  if (mode !== "advanced") return {};
  const entries = fields.flatMap((field): [string, unknown][] => {
    const text = advanced[field].trim();
    if (field === "seed") return [[field, text === "" ? null : Number(text)]];
    return text === "" ? [] : [[field, text]];
  });
  return Object.fromEntries(entries) as { [Text in Exclude<Field, "seed">]?: string } & {
    seed?: number | null;
  };
}
