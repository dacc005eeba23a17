import { onTestFinished } from "vitest";
import { CloudStandIn, STAND_IN_KEYS } from "../../platform/cloud/cloud";
import type { Application } from "./application";
import { type LaunchOptions, launch } from "./launch";

/** The application, speaking to providers that the test can watch and disturb. It has no keys yet. */
export async function launchWithCloud(options: LaunchOptions = {}) {
  const cloud = await CloudStandIn.start();
  onTestFinished(() => cloud.close());
  return { app: await launch({ ...options, env: { ...options.env, ...cloud.env } }), cloud };
}

export async function switchOnCloud({ api }: Application) {
  await api.patch("/api/settings", { cloudGenerationEnabled: true });
  for (const [provider, apiKey] of Object.entries(STAND_IN_KEYS)) {
    await api.put(`/api/settings/${provider}`, { apiKey });
  }
}
