import { existsSync } from "node:fs";
import { fromRoot } from "../../scripts/build/locations.mjs";
import { buildApplication } from "../../scripts/build/steps.mjs";

export async function setup() {
  // The build would ship it, and every first-run setup would download the real models.
  if (existsSync(fromRoot("resources/model-lock.json"))) {
    throw new Error("Move resources/model-lock.json away: no test may reach the real model hub.");
  }
  await buildApplication();
}
