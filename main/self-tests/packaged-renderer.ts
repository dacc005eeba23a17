/*
 * Asks the live main window to gather a proof from inside its page, then throws with the whole
 * proof in the message unless the health call succeeded and the app element has children.
 */
import { API_AUTH_HEADER } from "../../shared/api";
import { liveMainWindow } from "../frame/application-state";
import { inPage } from "./self-test";

/** Proves that the main page has mounted, and reaches the local API through its bridge. */
export async function verifyPackagedRenderer() {
  const window = liveMainWindow();
  if (!window) throw new Error("Packaged renderer window is unavailable");
  const proof = await inPage(window, gatherProof, API_AUTH_HEADER);
  if (!proof.apiHealthy || !proof.rendererMounted) {
    throw new Error(`Packaged renderer startup check failed: ${JSON.stringify(proof)}`);
  }
  return proof;
}

/**
 * Reads window and document, so it belongs in the page. The header name arrives as an argument.
 */
async function gatherProof(authHeader: string) {
  const session = await window.electronAPI?.getApiSession?.();
  if (!session) throw new Error("The bridge API is unavailable");
  const headers = { [authHeader]: session.authToken };
  const answer = await fetch(`${session.baseUrl}/api/health`, { headers });
  // The body is parsed only after a successful status, so an error page that is not JSON yields
  // false.
  return {
    apiHealthy: answer.ok && (await answer.json()).ok === true,
    rendererMounted: (document.getElementById("app")?.childElementCount ?? 0) > 0,
    title: document.title,
  };
}
