/** An error's message. Any other thrown value gives `fallback`, or else its own text form. */
export function errorMessage(error: unknown, fallback?: string): string {
  return error instanceof Error ? error.message : (fallback ?? String(error));
}

/**
 * What was asked for breaks a rule, and the message names the field and the rule. Validators throw
 * it without knowing who asked; the door that the request came through answers it as 400.
 */
export class InvalidRequestError extends Error {
  override name = "InvalidRequestError";
}
