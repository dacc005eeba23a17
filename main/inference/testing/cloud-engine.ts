import { beforeEach } from "vitest";
import { type CloudStandIn, STAND_IN_KEYS } from "../../../platform/cloud/cloud";
import { setApiKey } from "../../storage/api-keys";
import { setSettings } from "../../storage/settings";
import type { EngineOptions } from "../engine";
import { shutdownInferenceService } from "../generate-service";
import { startTestCloud } from "./test-cloud";
import { useTestEngine } from "./test-engine";

/** Gives each test of the file an open queue without any model, both providers and their keys. */
export function useCloudEngine() {
  const local = useTestEngine({ models: [], started: false });
  const engine = {
    cloud: undefined as unknown as CloudStandIn,
    // The test engine replaces its sidecar before each test, so a copy taken here would go stale.
    get sidecar() {
      return local.sidecar;
    },
    async restart(timing?: EngineOptions["timing"], options?: Partial<EngineOptions>) {
      await shutdownInferenceService();
      // The timing argument is spread last and so wins over the 5 ms poll interval.
      await local.start({ ...options, timing: { stabilityPollIntervalMs: 5, ...timing } });
    },
  };
  beforeEach(async () => {
    engine.cloud = await startTestCloud();
    setSettings({ cloudGenerationEnabled: true });
    setApiKey("stability", STAND_IN_KEYS.stability);
    setApiKey("gemini", STAND_IN_KEYS.gemini);
    await engine.restart();
  });
  return engine;
}
