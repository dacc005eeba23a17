/** An error's message. Any other thrown value gives `fallback`, or else its own text form. */
export function errorMessage(error: unknown, fallback?: string): string {
  if (!(error instanceof Error)) return fallback ?? String(error);
  return isFailedQuery(error) ? error.cause.message : error.message;
}

/**
 * The query layer's wrapper around what the database said. Its own message gives no reason, and
 * lists every parameter at full length: the user's prompts, or thousands of paths.
 */
export function isFailedQuery(error: Error): error is Error & { query: string; cause: Error } {
  return "query" in error && "params" in error && error.cause instanceof Error;
}

/**
 * What was asked for breaks a rule, and the message names the field and the rule. Validators throw
 * it without knowing who asked; the door that the request came through answers it as 400.
 */
export class InvalidRequestError extends Error {
  override name = "InvalidRequestError";
}
