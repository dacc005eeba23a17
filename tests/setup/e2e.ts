import { buildApplication } from "../../scripts/build/steps.mjs";

export async function setup() {
  await buildApplication();
}
