const RENDERER_DIAGNOSTIC_SCOPE_MAX = 120;
const RENDERER_DIAGNOSTIC_VALUE_MAX = 200;
const RENDERER_DIAGNOSTIC_MESSAGE_MAX = 1000;
const RENDERER_DIAGNOSTIC_STACK_MAX = 4000;
const RENDERER_DIAGNOSTIC_CONTEXT_KEY_MAX = 16;

export type RendererDiagnosticContext = Record<string, string | number | boolean | null>;

/** An error that a page caught, on its way to the host's log. */
export interface RendererDiagnosticReport {
  scope: string;
  name: string;
  message: string;
  stack?: string;
  context?: RendererDiagnosticContext;
}

/** Cuts a report to its limits. Gives null for anything that has no scope. */
export function normalizeRendererDiagnostic(value: unknown): RendererDiagnosticReport | null {
  if (typeof value !== "object" || value === null) return null;
  const report: Partial<Record<keyof RendererDiagnosticReport, unknown>> = value;
  if (typeof report.scope !== "string") return null;
  const scope = cut(report.scope.trim(), RENDERER_DIAGNOSTIC_SCOPE_MAX);
  if (!scope) return null;

  const stack = cut(report.stack, RENDERER_DIAGNOSTIC_STACK_MAX);
  const context = contextEntries(report.context);
  return {
    scope,
    name: cut(report.name, RENDERER_DIAGNOSTIC_VALUE_MAX) || "Error",
    message: cut(report.message, RENDERER_DIAGNOSTIC_MESSAGE_MAX),
    ...(stack && { stack }),
    ...(context.length > 0 && { context: Object.fromEntries(context) }),
  };
}

function cut(value: unknown, max: number): string {
  return typeof value === "string" ? value.slice(0, max) : "";
}

function contextEntries(context: unknown) {
  const kept: [string, RendererDiagnosticContext[string]][] = [];
  if (typeof context !== "object" || context === null) return kept;
  for (const [key, value] of Object.entries(context)) {
    if (typeof value === "string") kept.push([key, cut(value, RENDERER_DIAGNOSTIC_VALUE_MAX)]);
    else if (value === null || typeof value === "boolean" || Number.isFinite(value)) {
      kept.push([key, value]);
    }
    if (kept.length === RENDERER_DIAGNOSTIC_CONTEXT_KEY_MAX) break;
  }
  return kept;
}
