/*
 * Names the ways in which inference can refuse or fail as error classes, so that a catcher can go
 * by class or code and not by wording. Most hand ServiceError an HTTP status, a message and a
 * machine-readable code, while the two that extend InvalidRequestError give a message alone.
 * Errors about providers, hardware and availability take their message from whoever throws them;
 * the others word it here.
 */
import { InvalidRequestError } from "../../shared/errors";
import { ServiceError } from "../frame/service-error";

export class JobNotFoundError extends ServiceError {
  /**
   * A field initializer runs after super() returns, so code in the base constructor doesn't see
   * this name yet. As a literal it also survives a bundler that renames classes.
   */
  override name = "JobNotFoundError";
  constructor() {
    super(404, "Job not found");
  }
}

export class CompletedAudioNotFoundError extends ServiceError {
  override name = "CompletedAudioNotFoundError";
  constructor() {
    super(404, "Completed audio job not found");
  }
}

/** The job belongs to a variation, and only its project may do this to it. */
export class ProjectOwnedJobError extends ServiceError {
  override name = "ProjectOwnedJobError";
  constructor(action: "cancel" | "retry" | "delete") {
    // The action is put into the sentence only. All three share the code "project_owned", so a
    // client that needs to tell them apart must know what it asked for.
    super(409, `Open the project to ${action} this project-linked variation`, "project_owned");
  }
}

export class ProjectWorkflowActiveError extends ServiceError {
  override name = "ProjectWorkflowActiveError";
  constructor() {
    super(409, "Stop the active variation before retrying this one.", "variation_workflow_active");
  }
}

export class VariationNotRetryableError extends ServiceError {
  override name = "VariationNotRetryableError";
  constructor(message = "This variation is not retryable.") {
    super(409, message, "variation_not_retryable");
  }
}

/** The job completed, or is still under way. */
export class JobNotRetryableError extends InvalidRequestError {
  override name = "JobNotRetryableError";
  constructor() {
    super("Only failed, cancelled, or interrupted jobs can be retried");
  }
}

export class RetryUnderWayError extends ServiceError {
  override name = "RetryUnderWayError";
  constructor() {
    super(409, "This job is already being retried.", "retry_under_way");
  }
}

export class RepairNotRetryableError extends ServiceError {
  override name = "RepairNotRetryableError";
  constructor(message = "Artifact repair is no longer retryable") {
    super(409, message, "repair_not_retryable");
  }
}

export class RepairCancelledError extends ServiceError {
  override name = "RepairCancelledError";
  /**
   * Takes ErrorOptions so that the failure which surfaced during the repair can travel along as
   * `cause`.
   */
  constructor(options?: ErrorOptions) {
    super(409, "The job was cancelled while its audio was being repaired.", "cancelled", options);
  }
}

export class LiveInferenceBusyError extends ServiceError {
  override name = "LiveInferenceBusyError";
  constructor(
    action:
      | "submitting a finite inference job"
      | "starting the finite inference service" = "submitting a finite inference job",
  ) {
    // With no argument this reads "Stop live inference before submitting a finite inference job".
    // The start-up check of the generate service passes the other wording.
    super(409, `Stop live inference before ${action}`, "live_inference_busy");
  }
}

export class UnknownModelError extends InvalidRequestError {
  override name = "UnknownModelError";
  constructor(modelId: string) {
    super(`Unknown model: ${modelId}`);
  }
}

/** Routers word this for the user; the message here is for the log. */
export class ModelNotInstalledError extends ServiceError {
  override name = "ModelNotInstalledError";
  constructor(modelId: string) {
    super(409, `Model ${modelId} is not currently installed`, "model_not_installed");
  }
}

export class ModelBusyError extends ServiceError {
  override name = "ModelBusyError";
  constructor() {
    super(409, "The selected model is being installed or removed", "model_busy");
  }
}

export class InferenceCompatibilityError extends ServiceError {
  override name = "InferenceCompatibilityError";
  constructor(message: string) {
    super(422, message, "incompatible_hardware");
  }
}

export const NO_SPACE_TO_GENERATE =
  "Not enough free disk space to generate. Free up space on this Mac and try again.";

export class InsufficientDiskSpaceError extends ServiceError {
  override name = "InsufficientDiskSpaceError";
  /**
   * Kept as a property for whoever handles the error, since the message doesn't mention the
   * amount.
   */
  constructor(readonly freeBytes: number) {
    super(507, NO_SPACE_TO_GENERATE, "insufficient_disk_space");
  }
}

/**
 * The generate service throws this whenever its engine isn't accepting jobs, which covers the time
 * before start-up has ended as well as quitting.
 */
export class InferenceServiceUnavailableError extends ServiceError {
  override name = "InferenceServiceUnavailableError";
  constructor(message: string, options?: ErrorOptions) {
    super(503, message, "inference_unavailable", options);
  }
}

export class CloudCredentialError extends ServiceError {
  override name = "CloudCredentialError";
  /**
   * The code comes before the message here, the reverse of ServiceError. The union keeps the two
   * from being swapped unnoticed.
   */
  constructor(code: "stability_key_missing" | "stability_key_changed", message: string) {
    super(409, message, code);
  }
}

/**
 * Code and message are both plain strings and the status comes last, so the compiler won't notice
 * if the first two are swapped.
 */
export class StabilityApiError extends ServiceError {
  override name = "StabilityApiError";
  constructor(
    code: string,
    message: string,
    status: number,
    /** Asking for a result again may succeed. A submission is never repeated, whatever this says. */
    readonly retryable = false,
  ) {
    super(status, message, code);
  }
}

export class GeminiApiError extends ServiceError {
  override name = "GeminiApiError";
  /**
   * Unless the caller knows better, a failure counts as one of the upstream service: 502.
   */
  constructor(code: string, message: string, status = 502) {
    super(status, message, code);
  }
}

export class CloudJobNotCancellableError extends ServiceError {
  override name = "CloudJobNotCancellableError";
  constructor() {
    super(
      409,
      "Cloud generation cannot be stopped after submission begins.",
      "cloud_job_not_cancellable",
    );
  }
}
