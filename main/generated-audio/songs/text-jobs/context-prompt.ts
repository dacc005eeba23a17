import { PREPARATION_MAX_ATTEMPTS } from "../../preparation";

// A reply is judged by the object in its job's stored prompt, which is found again between the
// first and the last brace. So no line of instruction may hold a brace.

export function contextPrompt(instructions: string[], context: object) {
  return [...instructions, "Input JSON:", JSON.stringify(context)].join("\n");
}

/** Takes the place of the line that an earlier retry added. Attempts count from 1. */
export function retryPrompt(prompt: string, attemptNumber: number, complaint: string) {
  const base = prompt.slice(0, prompt.lastIndexOf("}") + 1) || prompt;
  return `${base}\nAttempt ${attemptNumber} of ${PREPARATION_MAX_ATTEMPTS}. ${complaint}`;
}
