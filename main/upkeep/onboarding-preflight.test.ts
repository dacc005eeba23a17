import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import { app } from "#desktop";
import { GIB } from "../../shared/byte-units";
import { temporaryFolder } from "../../tests/setup/temporary-folder";
import { audioHelperPath } from "../frame/audio-helpers";
import { releaseLibraryRelocation, reserveLibraryRelocation } from "../library/relocation-guard";
import {
  releaseModelStorageRelocation,
  reserveModelStorageRelocation,
} from "../models/mutation-guard";
import { setSetting } from "../storage/settings";
import { privateDataHome } from "../storage/testing/private-data-home";
import { buildOnboardingPlan } from "./onboarding-plan";
import { preflight } from "./onboarding-preflight";

const MOVING = "Wait for the storage move to finish before starting setup.";
const unplugged = () => join(temporaryFolder(), "unplugged");
const plan = buildOnboardingPlan({ isAppleSilicon: true, totalMemoryBytes: 8 * GIB }, () => true);

it.each<[string, () => unknown]>([
  [MOVING, () => reserveLibraryRelocation() && onTestFinished(releaseLibraryRelocation)],
  [MOVING, () => reserveModelStorageRelocation() && onTestFinished(releaseModelStorageRelocation)],
  ["cannot reach the model storage", () => setSetting("activeModelStorageLocation", unplugged())],
  ["cannot reach the library", () => setSetting("activeLibraryStorageLocation", unplugged())],
  ["Model storage needs at least 1048576.0 GB free.", () => {}],
])("stops at the first obstacle (%#): %s", async (message, obstruct) => {
  await privateDataHome();
  obstruct();
  await expect(preflight({ ...plan, requiredModelBytes: 2 ** 50 })).rejects.toThrow(message);
});

it.each([
  [true, "A bundled audio component is missing. Reinstall Tolmira and retry."],
  [false, "Build the helpers"],
])("tells what to do when a helper can't be run (packaged: %s)", async (packaged, message) => {
  await privateDataHome();
  vi.spyOn(app, "isPackaged", "get").mockReturnValue(packaged);
  vi.spyOn(process, "cwd").mockReturnValue(temporaryFolder());
  onTestFinished(() => void vi.restoreAllMocks());
  layHelper(audioHelperPath("audio-export"), 0o755);
  await expect(preflight(plan)).rejects.toThrow(message);
  layHelper(audioHelperPath("audiogram-export"), 0o644);
  await expect(preflight(plan)).rejects.toThrow(message);
});

function layHelper(path: string, mode: number) {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, "", { mode });
}
