/*
 * Checks that a page's report reaches the log without the access token, and that a wrong sender or
 * a bad payload is refused.
 */
import { expect, it } from "vitest";
import { getServerAuth } from "../frame/auth";
import { trustedWindow } from "../frame/testing/fake-window";
import { loggedErrors } from "../frame/testing/logged-errors";
import { handleRendererDiagnosticIpc } from "./renderer-diagnostics";

it("logs a page's report with its role and without the access token, wherever that stands", () => {
  const log = loggedErrors();
  const token = getServerAuth();
  // The token stands in every text field, twice in the message, and as both key and value of the
  // context. Replacing only the first hit, or forgetting the keys, would fail the test.
  handleRendererDiagnosticIpc(trustedWindow("main").context, {
    scope: `loading ${token}`,
    name: token,
    message: `${token} ${token}`,
    stack: token,
    context: { [token]: token },
  });
  expect(log[0]).toMatch(/^\[diagnostic:[\da-f-]{36}\] renderer loading \[redacted\] .*'main'/s);
  expect(log[0]).not.toContain(token);
});

it("takes no report from a page without API access, nor one without a scope", () => {
  const about = trustedWindow("about", "/about").context;
  // This scope is valid, so the refusal can only come from the role. The next case turns that
  // round.
  expect(() => handleRendererDiagnosticIpc(about, { scope: "a" })).toThrow("role is not allowed");
  expect(() => handleRendererDiagnosticIpc(trustedWindow("main").context, {})).toThrow(
    "Renderer diagnostic payload is invalid",
  );
});
