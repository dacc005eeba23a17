import type { PromptedKind, PromptedTypes } from "./kind";
import { describePreparation } from "./preparation-prompt";
import { decidePrompt } from "./prompt-preparation";

type Derived = "decidePreparation" | "textOperations" | "projectColumns";

/** Completes a kind that is made from a prompt, which one reply of the language model rewrites. */
export function promptedKind<T extends PromptedTypes>(
  description: Omit<PromptedKind<T>, Derived>,
): PromptedKind<T> {
  const shared: Pick<PromptedKind<T>, Derived> = {
    projectColumns: ["initialUserPrompt"],
    decidePreparation: (settlement) => decidePrompt(kind, settlement),
    textOperations: {
      [description.preparation.operation]: (prompt: string) => describePreparation(kind, prompt),
    },
  };
  const kind: PromptedKind<T> = { ...description, ...shared };
  return kind;
}
