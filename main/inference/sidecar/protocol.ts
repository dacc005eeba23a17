/*
 * Holds what the host and the sidecar must agree on: the protocol version, the auth header, the
 * required capabilities and the shapes of requests and answers. The interfaces vanish at run time,
 * so answers are checked against them by separate guards, and a changed member has to be changed
 * there too. `SidecarClient` is the surface through which jobs are submitted, polled and
 * cancelled.
 */
import { isOneOf } from "../../../shared/guards";
import type { PublicSidecarStatus, QwenExample, SidecarHealth } from "../../../shared/inference";

/**
 * Sent to the sidecar at its start and compared for equality in the handshake, so a higher number
 * on one side is refused just like a lower one.
 */
export const SIDECAR_PROTOCOL_VERSION = 2;
export const SIDECAR_AUTH_HEADER = "X-Tolmira-Sidecar-Auth";
/**
 * A sidecar that lacks one of these fails the handshake, so an entry may be added only together
 * with a sidecar that reports it.
 */
export const REQUIRED_CAPABILITIES = [
  "stable-audio",
  "qwen",
  "serial-jobs",
  "hard-cancel",
  "offline-models",
];

export interface SidecarHandshake {
  protocolVersion: number;
  sidecarVersion: string;
  instanceId: string;
  pid: number;
  parentPid: number;
  capabilities: string[];
}

/**
 * One list serves both the type of `status` and the check at run time, so the two can't drift
 * apart.
 */
export const SIDECAR_JOB_STATUSES = [
  "queued",
  "running",
  "cancelling",
  "completed",
  "failed",
  "cancelled",
] as const;

export interface SidecarJob {
  jobId: string;
  status: (typeof SIDECAR_JOB_STATUSES)[number];
  progress: number;
  result: Record<string, unknown> | null;
  error: { code: string; message: string } | null;
}

export interface StableAudioPayload {
  prompt: string;
  outputPath: string;
  weightsPath: string;
  seconds: number;
  steps: number;
  seed: number;
  cfg: number;
  negativePrompt: string | null;
  a2aAudioPath: string | null;
  sigmaMax: number;
}

export interface QwenPayload {
  prompt: string;
  system: string | null;
  modelSize: string;
  modelPath: string;
  maxTokens: number;
  temperature: number;
  examples: QwenExample[] | null;
}

/**
 * `kind` decides which payload is allowed, so the compiler refuses a Qwen payload under
 * "stable-audio".
 */
export type SidecarJobSubmission =
  | { jobId: string; kind: "stable-audio"; modelId: string; payload: StableAudioPayload }
  | { jobId: string; kind: "qwen"; modelId: string; payload: QwenPayload };

export interface SidecarStatus extends PublicSidecarStatus {
  lastError: string | null;
}

/** What the generation queue asks of the supervisor. */
export interface SidecarClient {
  startSidecar(): Promise<void>;
  retrySidecar(): Promise<void>;
  stopSidecar(): Promise<void>;
  getSidecarStatus(): SidecarStatus;
  getVerifiedSidecarHealth(options?: { requireAccepting?: boolean }): Promise<SidecarHealth>;
  submitSidecarJob(submission: SidecarJobSubmission): Promise<SidecarJob>;
  getSidecarJob(jobId: string): Promise<SidecarJob>;
  cancelSidecarJob(jobId: string): Promise<SidecarJob>;
}

const FATAL_SIDECAR_ERROR_CODES = ["worker_stuck", "worker_termination_failed"] as const;

/** After such a failure the sidecar can't be trusted with another job. */
export function isFatalSidecarErrorCode(code: unknown): boolean {
  // Takes an unknown value so that an error without a code can be passed as it is: null gives
  // false.
  return isOneOf(code, FATAL_SIDECAR_ERROR_CODES);
}
