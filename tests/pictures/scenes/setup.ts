import type { Page } from "playwright-core";
import type { OnboardingStatus } from "../../../shared/onboarding";
import type { Application } from "../../rig/application";
import { answerInstead } from "../../rig/pages";
import type { Scene } from "../scene";

export const SETUP_SCENES: Scene[] = [
  setupScene("storage", ({ mainWindow }) => mainWindow.getByText("to download").waitFor()),
  setupScene("privacy", ({ mainWindow }) => goOn(mainWindow)),
  setupScene("access", async ({ mainWindow }) => {
    await goOn(mainWindow);
    await goOn(mainWindow);
    await mainWindow.getByLabel("Access token").waitFor();
  }),
  setupScene("downloading", (app) =>
    showStatus(app, ({ plan }) => ({
      phase: "downloading",
      completedBytes: 3.1e9,
      totalBytes: 7.9e9,
      currentModelId: plan.models[0]?.id,
      download: {
        activity: "downloading",
        currentFile: "model.safetensors",
        bytesPerSecond: 4.2e7,
      },
    })),
  ),
  setupScene("failed", (app) =>
    showStatus(app, () => ({
      phase: "failed",
      needsAccess: true,
      error: "Hugging Face refused access to a model. Accept its license, save a token, and retry.",
    })),
  ),
];

function setupScene(name: string, show: Scene["show"]): Scene {
  return { name: `setup-${name}`, home: "fresh", show };
}

function goOn(page: Page) {
  return page.getByRole("button", { name: "Continue", exact: true }).press("Enter");
}

async function showStatus(
  { api, mainWindow }: Application,
  change: (status: OnboardingStatus) => Partial<OnboardingStatus>,
) {
  const status = await api.get<OnboardingStatus>("/api/onboarding");
  await answerInstead(mainWindow, "/api/onboarding", { ...status, ...change(status) });
  await mainWindow.reload();
  await mainWindow.getByText("of 4").waitFor();
}
