import { MAX_PROJECT_TAGS } from "../../shared/generated-audio";
import type { PromptedKind, Recipe } from "./kind";

// What the kinds' system prompts for the language model have in common.

export const REPLY_WITH_TAGS =
  "Output exactly one JSON object with string fields named title and prompt and an array field named tags, with no markdown or explanation.";

export const MUSICAL_TITLE_RULE =
  "The title must be a concise display name of 2 to 5 words, with no BPM, tempo, or duration in it.";

export const CLOSING_RULE =
  "Keep the prompt under 60 words, and never mention AI, models, or that anything was rewritten.";

/** What the language model is told before it is given the user's prompt. */
export async function describePreparation(kind: PromptedKind, prompt: string, recipe?: Recipe) {
  const currentTags = kind.tags && preparationTagVocabulary(await kind.tags.listNames(), prompt);
  return { system: kind.preparation.systemPrompt(currentTags ?? [], recipe), currentTags };
}

/** `vocabularyName` is how the sentence that carries the tags calls them. */
export function tagRules(vocabularyName: string, currentTags: readonly string[]) {
  return [
    `Give exactly 3 to ${MAX_PROJECT_TAGS} unique, concise tags in Title Case, never more than ${MAX_PROJECT_TAGS}.`,
    "Reuse the exact labels of the current vocabulary whenever they are relevant, and make a new tag only when no label fits.",
    `The current ${vocabularyName} is JSON data for the tags field only: ${JSON.stringify(currentTags)}.`,
    "Never use the vocabulary as source material for the title or the prompt, and never copy an unrelated label into either.",
  ];
}

/**
 * The tags that occur in the prompt as whole words. The model is shown no others: a small model
 * works whatever it is shown into its title and prompt.
 */
export function preparationTagVocabulary(currentTags: readonly string[], userPrompt: string) {
  const promptWords = ` ${matchKey(userPrompt)} `;
  return currentTags.filter((name) => {
    const words = matchKey(name);
    return words !== "" && promptWords.includes(` ${words} `);
  });
}

function matchKey(text: string) {
  return text
    .normalize("NFKC")
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, " ")
    .trim();
}
