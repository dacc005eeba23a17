import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import type { QwenOperation } from "../../shared/inference";
import type { WaveMetadata } from "./artifacts/wave-files";
import type { JobResult } from "./jobs/inference-job";

/**
 * How the engine calls back the kind that owns a job. Start-up hands the kinds to
 * `initInferenceService`; the engine imports none of them. Tables, folder and label of a kind stand
 * in `JOB_OWNERS`.
 */
export interface RegisteredKind {
  kind: GeneratedAudioProjectKind;
  /** Completes the job and gives its variation the audio. False when the job has ended otherwise. */
  finalize(finalization: StableAudioJobFinalization): Promise<boolean>;
  /** Applies a job that has just ended, so that a job waiting for it is released at once. */
  reconcileJob(jobId: string): Promise<unknown>;
  /** The same for everything that is due. Runs before every claim; one bad job must not fail it. */
  reconcileAll(): Promise<unknown>;
  /** The kind's operations of the language model, as they are asked for without a project. */
  textOperations: {
    [Operation in QwenOperation]?: (prompt: string) => Promise<TextOperationSettings>;
  };
  /** For a kind whose jobs may follow a sound. Jobs know it by id only: the library may move. */
  audioInputs?: {
    /** Where the sound lies now. Refuses when its row or its file is gone. */
    requirePath(id: string): Promise<string>;
    /** Settles what the last run left behind. */
    recover(): Promise<void>;
  };
}

export interface TextOperationSettings {
  system: string;
  currentTags?: string[] | null;
  maxTokens?: number;
  temperature?: number;
}

export interface StableAudioJobFinalization {
  jobId: string;
  outputPath: string;
  result: JobResult;
  metadata: WaveMetadata;
}
