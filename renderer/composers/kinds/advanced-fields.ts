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
