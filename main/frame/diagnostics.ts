import { randomUUID } from "node:crypto";

/**
 * Logs an unexpected failure under a fresh id, which the caller may show in place of the details.
 * `scope` says what was being done: "Opening external URL".
 */
export function reportDiagnosticError(scope: string, error: unknown): string {
  const id = randomUUID();
  console.error(`[diagnostic:${id}] ${scope}`, error);
  return id;
}

/** For tidying that a later start can finish: its failure hides no other outcome, nor holds it up. */
export async function logged(scope: string, tidy: () => Promise<unknown>) {
  try {
    await tidy();
  } catch (error) {
    reportDiagnosticError(scope, error);
  }
}
