import type { ModelId } from "../../shared/models";
import { isolatedDataHome } from "../frame/data-home";
import { DownloadError } from "../models/downloads/download-error";
import { machineFacts } from "../models/machine-facts";
import { isModelInstalled } from "../models/store/store";
import { readAppPreferences, saveAppPreferences } from "../services/app-preferences";
import { captureUsage } from "../services/usage-analytics";
import { modelService } from "./model-service";
import { OnboardingController } from "./onboarding-controller";
import { buildOnboardingPlan } from "./onboarding-plan";
import { preflight } from "./onboarding-preflight";

const PREFERENCES_MISSING = "Application preferences are missing.";

let completed = false;

/** The application's first-run setup. */
export const onboarding = new OnboardingController({
  plan: onboardingPlan,
  completed: onboardingCompleted,
  preflight: (plan) => preflight(plan, { explicitStart: true }),
  install,
  cancelInstall: (modelId) => modelService.stopModelDownload(modelId),
  progress: (modelId) => modelService.readModelDownloadProgress(modelId),
  async verify() {
    const plan = onboardingPlan();
    if (!plan.models.every((model) => model.installed)) {
      throw new Error("A model is not fully installed. Retry setup.");
    }
    // This also starts the sidecar again, which the retry of an interrupted install has stopped.
    await preflight(plan);
  },
  async complete() {
    await completeOnboarding();
    void captureUsage("setup_completed");
  },
  testProfile: () => isolatedDataHome() !== null,
});

export async function initializeOnboarding() {
  const preferences = await readAppPreferences();
  if (!preferences) throw new Error(PREFERENCES_MISSING);
  completed = preferences.onboardingCompletedAt !== null;
}

/** False until `initializeOnboarding` has read it. */
export function onboardingCompleted() {
  return completed;
}

async function completeOnboarding() {
  const saved = await saveAppPreferences({ onboardingCompletedAt: new Date() });
  if (!saved) throw new Error(PREFERENCES_MISSING);
  completed = true;
}

function onboardingPlan() {
  const { platform, arch, totalMemoryBytes } = machineFacts();
  const isAppleSilicon = platform === "darwin" && arch === "arm64";
  return buildOnboardingPlan({ isAppleSilicon, totalMemoryBytes }, isModelInstalled);
}

async function install(modelId: ModelId, cancelled: () => boolean) {
  await modelService.beginModelDownload(modelId);
  // A cancel that came while the download was being admitted found no job to stop.
  if (cancelled()) modelService.stopModelDownload(modelId);
  const { status, error, errorCode } = await modelService.waitForModelDownload(modelId);
  if (status !== "installed") {
    throw new DownloadError(error ?? "Model installation did not finish.", errorCode ?? "hub");
  }
}
