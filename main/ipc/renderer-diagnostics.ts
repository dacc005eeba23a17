/*
 * Checks who sent a report, brings the untyped payload into a known form and logs it with the
 * token replaced in its texts.
 */
import { normalizeRendererDiagnostic } from "../../shared/renderer-diagnostics";
import { getServerAuth } from "../frame/auth";
import { reportDiagnosticError } from "../frame/diagnostics";
import { type BridgeContext, getTrustedRenderer } from "../frame/trusted-renderers";

/** Logs an error that a page caught. The page holds the access token, so its texts may too. */
export function handleRendererDiagnosticIpc(event: BridgeContext, payload: unknown) {
  // The role comes from the checked sender, so a page cannot report under another role.
  const { role } = getTrustedRenderer(event);
  const report = normalizeRendererDiagnostic(payload);
  if (!report) throw new Error("Renderer diagnostic payload is invalid");

  const { scope, name, message, stack = "", context = {} } = report;
  // Context keys are scrubbed too. Values that are not strings pass unchanged, and keys that
  // become equal leave one entry, the last.
  reportDiagnosticError(`renderer ${scrub(scope)}`, {
    role,
    name: scrub(name),
    message: scrub(message),
    stack: scrub(stack),
    context: Object.fromEntries(
      Object.entries(context).map(([key, value]) => [
        scrub(key),
        typeof value === "string" ? scrub(value) : value,
      ]),
    ),
  });
}

/**
 * A string pattern is matched literally and at every place, so the token needs no escaping.
 */
function scrub(text: string) {
  return text.replaceAll(getServerAuth(), "[redacted]");
}
