import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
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
  /** What the language model is told when this kind's preparation is asked for without a project. */
  describePreparation(prompt: string): Promise<{ system: string; currentTags: string[] | null }>;
}

export interface StableAudioJobFinalization {
  jobId: string;
  outputPath: string;
  result: JobResult;
  metadata: WaveMetadata;
}
