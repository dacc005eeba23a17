import { onTestFinished, vi } from "vitest";
import { ModelHub } from "../../../platform/model-hub/hub";

/** A hub of the running test's own, to which the host's requests go. */
export async function startTestHub() {
  const hub = await ModelHub.start();
  vi.stubEnv("TOLMIRA_MODEL_HUB_URL", hub.url);
  onTestFinished(async () => {
    vi.unstubAllEnvs();
    await hub.close();
  });
  return hub;
}
