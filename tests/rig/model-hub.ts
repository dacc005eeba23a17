import { onTestFinished } from "vitest";
import { ModelHub } from "../../platform/model-hub/hub";
import { type LaunchOptions, launch } from "./launch";

/** The application, downloading from a hub that the test can watch and disturb. */
export async function launchWithHub(options: LaunchOptions = {}) {
  const hub = await ModelHub.start();
  onTestFinished(() => hub.close());
  const app = await launch({ ...options, env: { ...options.env, TOLMIRA_MODEL_HUB_URL: hub.url } });
  return { app, hub };
}
