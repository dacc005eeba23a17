import { onTestFinished, vi } from "vitest";
import { CloudStandIn } from "../../../platform/cloud/cloud";

/** The stand-in providers, at which the clients point for the length of the running test. */
export async function startTestCloud() {
  const cloud = await CloudStandIn.start();
  for (const [name, value] of Object.entries(cloud.env)) vi.stubEnv(name, value);
  onTestFinished(async () => {
    vi.unstubAllEnvs();
    await cloud.close();
  });
  return cloud;
}
