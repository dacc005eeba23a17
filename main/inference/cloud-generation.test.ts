import { expect, it } from "vitest";
import { useTestDatabase } from "../db/testing/test-database";
import { deleteApiKey, setApiKey } from "../storage/api-keys";
import { privateDataHome } from "../storage/testing/private-data-home";
import { getCloudGenerationStatus, preserveCloudGenerationDefault } from "./cloud-generation";

useTestDatabase();

const effectiveDefault = async () =>
  (await getCloudGenerationStatus()).defaultCloudGenerationProvider;

it("follows the only key, and keeps that provider when a second key comes", async () => {
  await privateDataHome();
  expect(await effectiveDefault()).toBe("stability");

  setApiKey("gemini", "google-key");
  await preserveCloudGenerationDefault();
  setApiKey("stability", "stability-key");
  expect(await effectiveDefault()).toBe("gemini");

  deleteApiKey("gemini");
  expect(await effectiveDefault()).toBe("stability");
  setApiKey("gemini", "google-key");
  expect(await effectiveDefault()).toBe("gemini");
});
