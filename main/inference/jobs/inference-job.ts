import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import type {
  InferenceExecutionBackend,
  InferenceJobKind,
  InferenceJobStatus,
  InferenceSubmissionSource,
  PublicLyriaRequest,
  PublicQwenRequest,
  PublicStableAudioRequest,
} from "../../../shared/inference";
import type { McpRequestIdentity } from "../../services/mcp-request-deduplication";
import type { OwnerReference } from "./job-owners";

export interface StableAudioJobRequest extends PublicStableAudioRequest {
  /** The revision folder that the job was queued with. Null in the cloud. */
  weightsPath: string | null;
}

export interface LyriaJobRequest extends PublicLyriaRequest {
  /** What is sent to the model. */
  prompt: string;
  originalPrompt: string | null;
}

export interface QwenJobRequest extends PublicQwenRequest {
  modelPath: string;
}

/** What a model is asked to do. */
export type JobWork =
  | { kind: "stable-audio"; request: StableAudioJobRequest }
  | { kind: "lyria"; request: LyriaJobRequest }
  | { kind: "qwen"; request: QwenJobRequest };

export type JobResult = Record<string, unknown>;

/**
 * One unit of model work. Reads give the whole record; a record that a write returns has no
 * `projectId`, `projectTitle` or `tags`.
 */
export type InferenceJob = JobWork & {
  id: string;
  submissionSource: InferenceSubmissionSource;
  retryOf: string | null;
  projectKind: GeneratedAudioProjectKind | null;
  projectId: string | null;
  projectTitle: string | null;
  variationId: string | null;
  /** The preparation job that must end before this one may be claimed. */
  blockedByJobId: string | null;
  modelId: string;
  executionBackend: InferenceExecutionBackend;
  providerModelId: string | null;
  providerRequestId: string | null;
  providerSubmittedAt: string | null;
  providerKeyFingerprint: string | null;
  generatedText: string | null;
  tags: { id: string; name: string }[];
  status: InferenceJobStatus;
  progress: number;
  tempOutputPath: string | null;
  outputPath: string | null;
  result: JobResult | null;
  errorCode: string | null;
  /** For the log. The user sees the sentence that belongs to `errorCode`. */
  errorMessage: string | null;
  attempt: number;
  createdAt: string;
  startedAt: string | null;
  finishedAt: string | null;
  /** The time of the last write, which is also the job's place in the queue. */
  updatedAt: string;
};

export type InferenceJobOf<Kind extends InferenceJobKind> = InferenceJob & { kind: Kind };

export type NewInferenceJob = JobWork &
  OwnerReference & {
    id: string;
    modelId: string;
    executionBackend?: InferenceExecutionBackend;
    providerModelId?: string | null;
    providerKeyFingerprint?: string | null;
    /** Of an attempt that only fetches what an earlier one has paid for. */
    providerRequestId?: string | null;
    providerSubmittedAt?: string | null;
    tempOutputPath?: string | null;
    outputPath?: string | null;
    retryOf?: string | null;
    attempt?: number;
    blockedByJobId?: string | null;
    submissionSource?: InferenceSubmissionSource;
    mcpRequest?: McpRequestIdentity;
  };
