import {
  normalizeRendererDiagnostic,
  type RendererDiagnosticContext,
} from "../../shared/renderer-diagnostics";

/** Writes a failure into the host's log. Safe to call while handling an error: it never throws. */
export function reportRendererDiagnostic(
  scope: string,
  error: unknown,
  context?: RendererDiagnosticContext,
) {
  try {
    const report = normalizeRendererDiagnostic({ scope, ...describeThrownValue(error), context });
    if (report) window.electronAPI?.reportRendererError?.(report);
  } catch {
    // There is nobody left to tell.
  }
}

function describeThrownValue(error: unknown) {
  if (error instanceof Error)
    return { name: error.name, message: error.message, stack: error.stack };
  try {
    return { message: String(error) };
  } catch {
    return { message: "unserializable renderer error" };
  }
}
