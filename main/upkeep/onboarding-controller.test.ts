import { afterEach, expect, it, vi } from "vitest";
import type { ModelDownloadProgress } from "../../shared/models";
import type { OnboardingPlan } from "../../shared/onboarding";
import { DownloadError } from "../models/downloads/download-error";
import { OnboardingController } from "./onboarding-controller";

afterEach(() => void vi.useRealTimers());

/** A controller whose every step waits until the test ends it. */
function steppedSetup(planChange: Partial<OnboardingPlan> = {}) {
  const installed = new Set(["present"]);
  const steps: string[] = [];
  let completed = false;
  let endStep: (failure?: unknown) => void = () => {};
  const step = (name: string) =>
    new Promise<void>((resolve, reject) => {
      steps.push(name);
      endStep = (failure) => (failure === undefined ? resolve() : reject(failure));
    });

  const controller = new OnboardingController({
    plan: () => ({
      supported: true,
      reason: null,
      destination: "/songs",
      downloadBytes: 0,
      requiredModelBytes: 0,
      models: ["a", "present", "b"].map((id) => ({
        id,
        name: id,
        bytes: 100,
        installed: installed.has(id),
      })),
      ...planChange,
    }),
    completed: () => completed,
    preflight: () => step("preflight"),
    install: (id) => step(`install ${id}`).then(() => void installed.add(id)),
    cancelInstall: (id) => steps.push(`cancel ${id}`),
    progress: (id) =>
      ({ bytesDownloaded: id === "a" ? 40 : 500, currentFile: id }) as ModelDownloadProgress,
    verify: () => step("verify"),
    async complete() {
      await step("complete");
      completed = true;
    },
    testProfile: () => false,
  });

  /** Ends the step that is waiting, and answers the status at the next one. */
  async function advance(failure?: unknown) {
    endStep(failure);
    await new Promise(setImmediate);
    return controller.status();
  }

  async function startAndReach(name: string) {
    controller.start();
    while (steps.at(-1) !== name) await advance();
  }

  return { controller, steps, advance, startAndReach };
}

it("installs what is missing, one model at a time, and completes once", async () => {
  const { controller, steps, advance, startAndReach } = steppedSetup();
  await startAndReach("preflight");
  controller.start();
  expect(controller.status()).toMatchObject({ phase: "preparing", totalBytes: 200 });

  expect(await advance()).toMatchObject({
    phase: "downloading",
    currentModelId: "a",
    download: { currentFile: "a" },
    completedBytes: 40,
  });
  const second = await advance();
  expect([second.completedBytes, second.plan.models[0]?.installed]).toEqual([200, false]);
  expect(await advance()).toMatchObject({
    phase: "verifying",
    currentModelId: null,
    download: null,
  });
  await advance();
  expect(await advance()).toMatchObject({ phase: "complete", completed: true });

  controller.start();
  expect(controller.busy()).toBe(false);
  expect(steps).toEqual(["preflight", "install a", "install b", "verify", "complete"]);
});

it("says why a machine is not supported, before any check", async () => {
  const { controller, steps, advance } = steppedSetup({ supported: false, reason: "Too small." });
  controller.start();
  expect(controller.status().phase).toBe("preparing");
  expect(await advance()).toMatchObject({ phase: "failed", error: "Too small." });
  expect(steps).toEqual([]);
});

it.each([
  ["preflight", new Error("No room."), "No room.", false],
  ["install b", new DownloadError("Denied.", "auth"), "Denied.", true],
  ["complete", "not an error", "Setup could not finish. Please retry.", false],
])("fails in %s, and starts afresh", async (step, failure, error, needsAccess) => {
  const { controller, advance, startAndReach } = steppedSetup();
  await startAndReach(step);
  await advance(failure);
  await controller.cancel();
  expect(controller.status()).toMatchObject({
    phase: "failed",
    completed: false,
    currentModelId: null,
    totalBytes: 200,
    error,
    needsAccess,
  });

  controller.start();
  expect(controller.status()).toMatchObject({ error: null, needsAccess: false, completedBytes: 0 });
});

it.each([
  ["preflight", undefined, "cancelled", "preflight"],
  ["install a", new DownloadError("Denied.", "auth"), "cancelled", "cancel a"],
  ["install a", undefined, "cancelled", "cancel a"],
  ["verify", undefined, "cancelled", "verify"],
  ["complete", undefined, "complete", "complete"],
])("cancelled in %s, which ends with %s, is %s", async (step, failure, phase, lastStep) => {
  const { controller, steps, advance, startAndReach } = steppedSetup();
  await startAndReach(step);
  const cancelling = controller.cancel();
  expect(controller.status()).toMatchObject({ phase: "cancelling", download: null });

  await advance(failure);
  await cancelling;
  expect(controller.status()).toMatchObject({ phase, error: null, needsAccess: false });
  expect(steps.at(-1)).toBe(lastStep);
});

it("does nothing when shut down right after the start, and starts no more", async () => {
  const { controller, steps } = steppedSetup();
  controller.start();
  await controller.shutdown();
  expect([controller.status().phase, steps]).toEqual(["cancelled", []]);
  expect(() => controller.start()).toThrow("Tolmira is shutting down.");
});

it("gives up waiting for a run after 30 seconds, and stays busy until it ends", async () => {
  const { controller, advance, startAndReach } = steppedSetup();
  await startAndReach("preflight");
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const cancelling = controller.cancel();
  vi.advanceTimersByTime(30_000);

  await expect(cancelling).rejects.toThrow("Setup is still stopping. Wait for cleanup and retry.");
  expect(controller.busy()).toBe(true);
  expect((await advance()).phase).toBe("cancelled");
});
