import type { GeneratedAudioProjectKind } from "./generated-audio";
import { isOneOf } from "./guards";
import type { LyriaGenerationSettings } from "./lyria";
import type { MusicalKey } from "./musical-keys";

export const AUDIO_JOB_KINDS = ["stable-audio", "lyria"] as const;
export type InferenceJobKind = (typeof AUDIO_JOB_KINDS)[number] | "qwen";
export type InferenceExecutionBackend = "local" | "stability" | "gemini";
export type InferenceSubmissionSource = "app" | "mcp";

/** Work is in progress exactly while a job has one of these. */
export const ACTIVE_STATUSES = ["queued", "dispatching", "running", "cancelling"] as const;
export const TERMINAL_RETRY_STATUSES = ["failed", "cancelled", "interrupted"] as const;
export const TERMINAL_INFERENCE_STATUSES = ["completed", ...TERMINAL_RETRY_STATUSES] as const;
export type InferenceJobStatus =
  (typeof ACTIVE_STATUSES)[number] | (typeof TERMINAL_INFERENCE_STATUSES)[number];

export function isTerminalInferenceStatus(status: string): boolean {
  return isOneOf(status, TERMINAL_INFERENCE_STATUSES);
}

export const QWEN_OPERATIONS = [
  "prompt-enhancement",
  "sample-preparation",
  "sound-fx-preparation",
  "tone-preparation",
  "song-preparation",
  "song-title",
] as const;
export type QwenOperation = (typeof QWEN_OPERATIONS)[number];
export type QwenExample = [user: string, assistant: string];

export interface PublicStableAudioRequest {
  prompt: string;
  originalPrompt: string | null;
  title: string | null;
  seconds: number;
  tempoBpm: number | null;
  musicalKey: MusicalKey | null;
  steps: number;
  seed: number;
  cfg: number;
  negativePrompt: string | null;
  audioInputId: string | null;
  audioInputStrength: number | null;
  sigmaMax: number;
}

export interface PublicLyriaRequest extends LyriaGenerationSettings {
  /** The user's own words, not what was sent to the model. */
  prompt: string | null;
  title: string | null;
  tempoBpm: number | null;
  musicalKey: MusicalKey | null;
}

export interface PublicQwenRequest {
  prompt: string;
  operation: QwenOperation | null;
  system: string | null;
  currentTags: string[] | null;
  modelSize: string;
  maxTokens: number;
  temperature: number;
  examples: QwenExample[] | null;
}

export interface PublicInferenceError {
  code: string;
  message: string;
}

interface PublicJob<Kind extends InferenceJobKind, Request, Result> {
  id: string;
  retryOf: string | null;
  projectKind: GeneratedAudioProjectKind | null;
  projectId: string | null;
  projectTitle: string | null;
  variationId: string | null;
  kind: Kind;
  modelId: string;
  executionBackend: InferenceExecutionBackend;
  canCancel: boolean;
  status: InferenceJobStatus;
  progress: number;
  /** What a queued job waits for. Only a list that was asked for with a query tells it. */
  preparation?: { status: InferenceJobStatus; progress: number };
  attempt: number;
  request: Request;
  tags: { id: string; name: string }[];
  result: Result | null;
  error: PublicInferenceError | null;
  createdAt: string;
  startedAt: string | null;
  finishedAt: string | null;
  updatedAt: string;
}

interface AvailableAudio {
  audioAvailable: true;
  bytes: number;
}

export type PublicStableAudioJob = PublicJob<
  "stable-audio",
  PublicStableAudioRequest,
  AvailableAudio & { seed: number }
>;
export type PublicLyriaJob = PublicJob<
  "lyria",
  PublicLyriaRequest,
  AvailableAudio & { generatedText: string | null; seconds: number | null }
>;
export type PublicQwenJob = PublicJob<"qwen", PublicQwenRequest, { text: string }>;
export type PublicInferenceJob = PublicStableAudioJob | PublicLyriaJob | PublicQwenJob;

export interface InferenceJobList {
  jobs: PublicInferenceJob[];
}

export interface InferenceQueueStatus {
  acceptingJobs: boolean;
  dispatchPaused: boolean;
  activeJobId: string | null;
}

export type SidecarState = "stopped" | "starting" | "ready" | "failed" | "stopping";

export interface PublicSidecarStatus {
  state: SidecarState;
  pid: number | null;
  protocolVersion: number | null;
  sidecarVersion: string | null;
  expectedProtocolVersion: number;
  expectedSidecarVersion: string;
  lastHealthAt: string | null;
}

export interface SidecarHealth {
  status: "ok" | "shutting-down";
  instanceId: string;
  pid: number;
  uptimeSeconds: number;
  activeJobId: string | null;
  workerPid: number | null;
  acceptingJob: boolean;
  models: {
    stableAudio: {
      persistent: true;
      loaded: boolean;
      t5Loaded: boolean;
      conditionerModelIds: string[];
      ditEntries: { modelId: string; latentLength: number }[];
      decoderIds: string[];
      encoderIds: string[];
      latentEntries: number;
    };
    qwen: { loaded: boolean; modelId: string | null };
  };
}

export interface InferenceServiceStatus {
  sidecar: PublicSidecarStatus;
  health: SidecarHealth;
  queue: InferenceQueueStatus;
}
