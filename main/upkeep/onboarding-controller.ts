import { errorMessage } from "../../shared/errors";
import type { ModelDownloadProgress, ModelId } from "../../shared/models";
import type { OnboardingPhase, OnboardingPlan, OnboardingStatus } from "../../shared/onboarding";
import { hasErrorCode } from "../frame/error-codes";
import { withTimeLimit } from "../frame/waiting";

interface OnboardingDependencies {
  /** A fresh plan for this machine. */
  plan(): OnboardingPlan;
  completed(): boolean;
  preflight(plan: OnboardingPlan): Promise<void>;
  /** Resolves only when the model is installed. */
  install(modelId: ModelId, cancelled: () => boolean): Promise<void>;
  cancelInstall(modelId: ModelId): void;
  progress(modelId: ModelId): ModelDownloadProgress;
  verify(): Promise<void>;
  /** Records that setup is complete. */
  complete(): Promise<void>;
  testProfile(): boolean;
}

const CANCEL_TIMEOUT_MS = 30_000;

/** Runs first-run setup in the background, one run at a time, and tells how far it has come. */
export class OnboardingController {
  readonly #dependencies: OnboardingDependencies;
  #phase: OnboardingPhase = "setup";
  /** Never rejects: a failure ends in the phase "failed". */
  #run: Promise<void> | null = null;
  /** Frozen by the last start. */
  #plan: OnboardingPlan | null = null;
  #current: ModelId | null = null;
  #finishedBytes = 0;
  #cancelled = false;
  #shuttingDown = false;
  #error: string | null = null;
  #needsAccess = false;

  constructor(dependencies: OnboardingDependencies) {
    this.#dependencies = dependencies;
  }

  status(): OnboardingStatus {
    const progress = this.#current === null ? null : this.#dependencies.progress(this.#current);
    const totalBytes = modelsToInstall(this.#plan).reduce((sum, { bytes }) => sum + bytes, 0);
    return {
      completed: this.#dependencies.completed(),
      phase: this.#phase,
      plan: this.#run && this.#plan ? this.#plan : this.#dependencies.plan(),
      currentModelId: this.#current,
      download:
        progress && this.#phase === "downloading"
          ? {
              activity: progress.activity,
              currentFile: progress.currentFile,
              bytesPerSecond: progress.bytesPerSecond,
            }
          : null,
      completedBytes: Math.min(totalBytes, this.#finishedBytes + (progress?.bytesDownloaded ?? 0)),
      totalBytes,
      error: this.#error,
      needsAccess: this.#needsAccess,
      testProfile: this.#dependencies.testProfile(),
    };
  }

  /** The run begins after this has returned, so the caller's own answer shows "preparing". */
  start() {
    if (this.#run || this.#dependencies.completed()) return;
    if (this.#shuttingDown) throw new Error("Tolmira is shutting down.");
    const plan = this.#dependencies.plan();
    this.#plan = plan;
    this.#phase = "preparing";
    this.#cancelled = false;
    this.#error = null;
    this.#needsAccess = false;
    this.#finishedBytes = 0;
    this.#run = Promise.resolve().then(() => this.#execute(plan));
  }

  /** Resolves when the run has ended. A run that is already recording its completion completes. */
  async cancel() {
    const run = this.#run;
    if (!run) return;
    this.#cancelled = true;
    this.#phase = "cancelling";
    if (this.#current !== null) this.#dependencies.cancelInstall(this.#current);
    await withTimeLimit(
      run,
      CANCEL_TIMEOUT_MS,
      "Setup is still stopping. Wait for cleanup and retry.",
    );
  }

  async shutdown() {
    this.#shuttingDown = true;
    await this.cancel();
  }

  busy() {
    return this.#run !== null;
  }

  async #execute(plan: OnboardingPlan) {
    try {
      await this.#setUp(plan);
      this.#phase = "complete";
    } catch (error) {
      this.#phase = this.#cancelled ? "cancelled" : "failed";
      if (this.#cancelled) return;
      this.#error = errorMessage(error, "") || "Setup could not finish. Please retry.";
      this.#needsAccess = hasErrorCode(error, "auth");
    } finally {
      this.#current = null;
      this.#run = null;
    }
  }

  async #setUp(plan: OnboardingPlan) {
    this.#throwIfCancelled();
    if (!plan.supported) throw new Error(plan.reason ?? "This Mac is not supported.");
    await this.#dependencies.preflight(plan);
    this.#throwIfCancelled();

    for (const model of modelsToInstall(plan)) {
      this.#current = model.id;
      this.#phase = "downloading";
      await this.#dependencies.install(model.id, () => this.#cancelled);
      this.#throwIfCancelled();
      this.#finishedBytes += model.bytes;
      this.#current = null;
    }

    this.#phase = "verifying";
    await this.#dependencies.verify();
    this.#throwIfCancelled();
    await this.#dependencies.complete();
  }

  #throwIfCancelled() {
    if (this.#cancelled) throw new Error("Setup cancelled.");
  }
}

function modelsToInstall(plan: OnboardingPlan | null) {
  return plan?.models.filter((model) => !model.installed) ?? [];
}
