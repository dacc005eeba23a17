import { CONTROL_OR_FORMAT_CHARACTER, codePointLength } from "../text";

export const MAX_LIVE_PROMPTS = 6;
export const MAX_LIVE_PROMPT_LENGTH = 1000;

/** The text as the live engine takes it, or null when it would refuse it. */
export function normalizeRealtimePromptText(text: string): string | null {
  if (CONTROL_OR_FORMAT_CHARACTER.test(text)) return null;
  const trimmed = text.trim();
  return trimmed !== "" && codePointLength(trimmed) <= MAX_LIVE_PROMPT_LENGTH ? trimmed : null;
}

/** Whether a text can name an audio prompt: a file's name, never a path. */
export function isPromptLabel(value: unknown): value is string {
  return typeof value === "string" && /^[^/\\]{1,255}$/.test(value);
}
