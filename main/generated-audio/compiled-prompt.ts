import { InvalidRequestError } from "../../shared/errors";

/** Values by heading, in the order of the prompt. Null and an empty list leave a section out. */
export type PromptSections = Record<string, string | number | readonly string[] | null>;

/** In UTF-16 units, unlike the limits of what the user types. */
const MAX_COMPILED_PROMPT_LENGTH = 8000;

/** The one line that the audio model is given. `noun` names the kind in the refusal. */
export function compilePrompt(noun: string, sections: PromptSections) {
  const prompt = Object.entries(sections)
    .map(([heading, value]) => [heading, [value ?? []].flat().join(", ")])
    .filter(([, text]) => text !== "")
    .map(([heading, text]) => `${heading}: ${text}`)
    .join(" | ");
  if (prompt.length > MAX_COMPILED_PROMPT_LENGTH) {
    throw new InvalidRequestError(
      `Compiled ${noun} prompt exceeds ${MAX_COMPILED_PROMPT_LENGTH} characters`,
    );
  }
  return prompt;
}

export function productionSections(recipe: {
  mood: string | null;
  production: string | null;
  recordingMedium: string | null;
  effects: string[];
}): PromptSections {
  return {
    Mood: recipe.mood,
    Production: recipe.production,
    "Recording Medium": recipe.recordingMedium,
    Effects: recipe.effects,
  };
}
