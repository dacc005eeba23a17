/*
 * Tests `assertMcpGenerationAllowed` with real stored preferences, settings and an API key,
 * changing one or two switches per case.
 */
import { expect, it } from "vitest";
import { STABILITY_MODEL_ID } from "../../shared/cloud-generation";
import { useTestDatabase } from "../db/testing/test-database";
import { setApiKey } from "../storage/api-keys";
import { setSetting } from "../storage/settings";
import { privateDataHome } from "../storage/testing/private-data-home";
import { assertMcpGenerationAllowed, setMcpPreferences } from "./mcp-preferences";

useTestDatabase();

it("lets a client generate only as far as every switch allows", async () => {
  await privateDataHome();
  setApiKey("stability", "key");
  const allOn = { enabled: true, allowCloud: true, cloudOn: true, requireEnabled: true };
  const local = "stable-audio-3-medium";

  // Each change is laid over `allOn`. Local models ignore the cloud switches. With both `enabled`
  // and `allowCloud` off, `mcp_disabled` wins because it is tested first. The "lyria-3.5" case has
  // every switch on and still fails, as only the "stability" key was stored.
  for (const [modelId, change, refusal] of [
    [STABILITY_MODEL_ID, {}, undefined],
    [local, { allowCloud: false, cloudOn: false }, undefined],
    [local, { enabled: false, requireEnabled: false }, undefined],
    [STABILITY_MODEL_ID, { enabled: false, allowCloud: false }, "403 mcp_disabled"],
    [STABILITY_MODEL_ID, { allowCloud: false, requireEnabled: false }, "403 mcp_cloud_disabled"],
    [STABILITY_MODEL_ID, { cloudOn: false }, "403 mcp_cloud_disabled"],
    ["lyria-3.5", {}, "403 mcp_cloud_disabled"],
  ] as const) {
    const { cloudOn, requireEnabled, ...preferences } = { ...allOn, ...change };
    setSetting("cloudGenerationEnabled", cloudOn);
    await setMcpPreferences(preferences);

    // An allowed call resolves to undefined, which is why the table uses undefined for "no
    // refusal".
    const answer = await assertMcpGenerationAllowed(modelId, requireEnabled).catch(
      ({ status, code }) => `${status} ${code}`,
    );
    expect(answer, `${modelId} ${JSON.stringify(change)}`).toBe(refusal);
  }
});
