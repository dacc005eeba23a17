import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { GIB } from "../../shared/byte-units";
import { temporaryFolder } from "../../tests/setup/temporary-folder";
import { releaseLibraryRelocation, reserveLibraryRelocation } from "../library/relocation-guard";
import { setSetting } from "../storage/settings";
import { privateDataHome } from "../storage/testing/private-data-home";
import { releaseModelStorageRelocation, reserveModelStorageRelocation } from "./mutation-guard";
import { buildOnboardingPlan } from "./onboarding-plan";
import { preflight } from "./onboarding-preflight";

const MOVING = "Wait for the storage move to finish before starting setup.";
const unplugged = () => join(temporaryFolder(), "unplugged");

it.each<[string, () => unknown]>([
  [MOVING, () => reserveLibraryRelocation() && onTestFinished(releaseLibraryRelocation)],
  [MOVING, () => reserveModelStorageRelocation() && onTestFinished(releaseModelStorageRelocation)],
  ["cannot reach the model storage", () => setSetting("activeModelStorageLocation", unplugged())],
  ["cannot reach the library", () => setSetting("activeLibraryStorageLocation", unplugged())],
  ["Model storage needs at least 1048576.0 GB free.", () => {}],
])("stops at the first obstacle (%#): %s", async (message, obstruct) => {
  await privateDataHome();
  obstruct();
  const plan = buildOnboardingPlan(
    { isAppleSilicon: true, totalMemoryBytes: 8 * GIB },
    () => false,
  );
  await expect(preflight({ ...plan, requiredModelBytes: 2 ** 50 })).rejects.toThrow(message);
});
