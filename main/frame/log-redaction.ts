/*
 * Turns console arguments into text and then masks secrets in it. Strings are taken as they are,
 * errors become their stack followed by those of their causes, and other values are printed by
 * `inspect` within limits. Masking comes last, so it also covers secrets that were nested in
 * objects or causes.
 */
import { homedir } from "node:os";
import { inspect } from "node:util";
import { isFailedQuery } from "../../shared/errors";

// What stands between a name and its value: `name=value`, `name: 'value'`, `"name":"value"`.
const ASSIGNED = String.raw`["']?\s*[:=]\s*["']?`;

/**
 * The rules for named values put the name back through `$1` and drop the separator and quotes:
 * `apiKey: "abcdefghijkl"` becomes `apiKey=[redacted]`. Minimum lengths keep short ordinary words
 * from being masked.
 */
const SECRETS: [pattern: RegExp, replacement: string][] = [
  [
    new RegExp(
      String.raw`(Authorization)${ASSIGNED}(?:(?:Bearer|Basic)\s+)?[\w.~+/=-]{8,}["']?`,
      "gi",
    ),
    "$1=[redacted]",
  ],
  [
    new RegExp(String.raw`(X-Tolmira-[a-z-]*(?:Auth|Token))${ASSIGNED}[^\s,"'}]+["']?`, "gi"),
    "$1=[redacted]",
  ],
  [/([?&](?:access_token|token|api_key)=)[^&#\s]+/gi, "$1[redacted]"],
  [/\bhf_[\w-]{16,}\b/g, "[redacted-hf-token]"],
  [/\bgh[pousr]_\w{16,}\b/g, "[redacted-github-token]"],
  [/\bsk-(?:proj-)?[\w-]{16,}\b/g, "[redacted-api-key]"],
  [
    new RegExp(String.raw`(authToken|api[_ -]?key|access[_ -]?token)${ASSIGNED}[\w.-]{12,}`, "gi"),
    "$1=[redacted]",
  ],
];

/** Masks the home folder and everything that looks like a token or a key. */
export function redactLogText(text: string, home = homedir()): string {
  // A service account's home can be "/", which is no secret and stands in every path.
  const homeless = home.length > 1 ? text.replaceAll(home, "~") : text;
  // Each rule works on the result of the one before. The patterns can be shared between calls
  // because `replace` starts a global pattern from the beginning of the text.
  return SECRETS.reduce((redacted, [pattern, mask]) => redacted.replace(pattern, mask), homeless);
}

export function sanitizeLogArguments(args: readonly unknown[]): string[] {
  return args.map((value) => redactLogText(formatArgument(value)));
}

function formatArgument(value: unknown): string {
  if (typeof value === "string") return value;
  if (value instanceof Error) return formatError(value);
  return inspect(value, { depth: 5, maxArrayLength: 50, maxStringLength: 4000, breakLength: 160 });
}

/**
 * The limit also ends a chain of causes that leads back to itself.
 */
function formatError(error: Error, levelsLeft = 5): string {
  let text = error.stack || `${error.name}: ${error.message}`;
  // The stack repeats the message, and that of a failed query includes its parameters. The
  // replacement is a function because `$$` or `$&` in the SQL would otherwise be read as a
  // replacement pattern.
  if (isFailedQuery(error))
    text = text.replace(error.message, () => `Failed query: ${error.query}`);
  if (levelsLeft === 0) return text;

  // Causes that are not errors are filtered out below and leave no trace in the log.
  const causes: unknown[] = [error.cause, ...(error instanceof AggregateError ? error.errors : [])];
  const causeTexts = causes
    .filter((cause) => cause instanceof Error)
    .map((cause) => formatError(cause, levelsLeft - 1));
  return [text, ...causeTexts].join("\nCaused by: ");
}
